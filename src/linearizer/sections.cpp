// Each object belongs to one section of the file. The sections are filled one after the other: a walk follows
// the references from some objects, and claims all objects that no earlier walk has claimed. The first walks
// claim what is needed to open the document. References from these objects lead only to pages, to the
// structure of the document and to other claimed objects. So later walks stop at these objects.

#include "linearizer/sections.h"

#include <algorithm>
#include <array>
#include <utility>

namespace PDF_Linearizer {

namespace {

using Index = ObjectUse::Index;
using Objects = Sections::Objects;
using Group = Sections::Group;

constexpr std::size_t mostSteps = 20'000'000;
constexpr std::size_t mostListed = 1'000'000;  // entries in the lists of shared objects of all pages together

struct EntryGroup {
    const char* key;
    Group group;
};
constexpr std::array<EntryGroup, 5> headEntries = {{{"/ViewerPreferences", Sections::VIEWER_PREFERENCES},
                                                    {"/OpenAction", Sections::OPEN_ACTION},
                                                    {"/Threads", Sections::THREADS},
                                                    {"/AcroForm", Sections::FORM},
                                                    {"/PageMode", Sections::PAGE_MODE}}};
constexpr std::array<EntryGroup, 4> restEntries = {{{"/PageLabels", Sections::PAGE_LABELS},
                                                    {"/Names", Sections::NAMES},
                                                    {"/Dests", Sections::NAMES},
                                                    {"/StructTreeRoot", Sections::STRUCTURE}}};

class Arranger {
public:
    Arranger(const ObjectUse& use, const PreparedObjects& objects, std::size_t firstPage,
             bool bookmarksWithFirstPage)
        : use_(use), firstPage_(firstPage), places_(use.objects().size()), seen_(use.objects().size()) {
        sections_.bookmarksWithFirstPage = bookmarksWithFirstPage;
        for (const IndirectObj& page : objects.pages()) {
            pages_.push_back(use.find(page));
        }
        sections_.isShown.resize(use.objects().size());
        sections_.pages.resize(pages_.size());
        sections_.sharedByPage.resize(pages_.size());
    }

    Sections run() {
        claimHead();
        sections_.firstPage = claim({pages_[firstPage_]}, FIRST_PAGE);
        sortPage(sections_.firstPage);
        for (const Index page : pages_) {
            if (places_[page] == NOWHERE) {
                places_[page] = ONE_PAGE;  // so walkPages() doesn't claim the page; placePages() adds it
            }
        }
        claimRest(Sections::PAGE_TREE, use_.catalogEntries(), "/Pages");
        claimThumbnails();
        for (const EntryGroup& entry : restEntries) {
            claimRest(entry.group, use_.catalogEntries(), entry.key);
        }
        for (const auto& [key, targets] : use_.catalogEntries()) {
            claimRest(Sections::OTHERS, use_.catalogEntries(), key);
        }
        for (const auto& [key, targets] : use_.trailerEntries()) {
            claimRest(key == "/Info" ? Sections::INFORMATION : Sections::OTHERS, use_.trailerEntries(), key);
        }
        walkPages();
        placeThumbnails();
        placePages();
        placeRest();
        return std::move(sections_);
    }

private:
    enum Place : std::uint8_t {
        NOWHERE,
        HEAD,
        BOOKMARKS,
        FIRST_PAGE,
        ONE_PAGE,
        SEVERAL_PAGES,
        THUMBNAIL,
        REST,
        SHOWN_REST  // objects of REST that one page shows
    };

    // Follows the references from these objects, and visits each object once. `enter` is called for each
    // object, and tells whether the walk also follows the references of this object. A walk may start at a
    // page, but it never follows a reference to a page, nor /Parent and /Thumb of a page.
    template <typename Enter>
    void walk(const Objects& starts, Enter&& enter) {
        ++walkNumber_;
        open_.clear();
        const auto visit = [&](Index object) {
            if (use_.objects()[object].exists && std::exchange(seen_[object], walkNumber_) != walkNumber_ &&
                enter(object)) {
                open_.push_back(object);
            }
        };
        std::for_each(starts.begin(), starts.end(), visit);
        for (std::size_t next = 0; next < open_.size(); ++next) {
            for (const ObjectUse::Reference reference : use_.referencesOf(open_[next])) {
                ++steps_;
                const bool isFollowed = reference.kind == ObjectUse::ORDINARY ||
                                        (reference.kind == ObjectUse::TO_STRUCTURE && entersStructure_);
                if (isFollowed && !use_.objects()[reference.target].isPage) {
                    visit(reference.target);
                }
            }
        }
    }

    Objects claim(const Objects& starts, Place place) {
        Objects claimed;
        walk(starts, [&](Index object) {
            if (places_[object] != NOWHERE) {
                return false;
            }
            places_[object] = place;
            claimed.push_back(object);
            return true;
        });
        return claimed;
    }

    // Like claim(), but sorts all objects behind the first one by their numbers in the document. This is
    // usually the order in which they are read fastest. Viewers need no other order here.
    Objects claimInOrder(const Objects& starts, Place place) {
        Objects claimed = claim(starts, place);
        if (!claimed.empty()) {
            std::sort(claimed.begin() + 1, claimed.end(), [this](Index a, Index b) {
                return use_.objects()[a].reference < use_.objects()[b].reference;
            });
        }
        return claimed;
    }

    static const Objects& targets(const ObjectUse::Entries& entries, const std::string& key) {
        static const auto& nothing = *new Objects;
        const auto found = entries.find(key);
        return found == entries.end() ? nothing : found->second;
    }

    Objects withoutPages(Objects objects) const {
        std::erase_if(objects, [this](Index object) { return use_.objects()[object].isPage; });
        return objects;
    }

    void claimHead() {
        constexpr Index catalog = 0;
        places_[catalog] = HEAD;
        sections_.head.push_back(catalog);
        // From one part of the structure, a walk reaches all of it. Nobody needs the structure to open the
        // document, so it doesn't stand in front of the pages. When the document opens with bookmarks, they
        // don't bring it there, and neither do the links of the pages. Otherwise it stands beside what names
        // it, where other tools expect it.
        entersStructure_ = !sections_.bookmarksWithFirstPage;
        sections_.bookmarks =
            claimInOrder(withoutPages(targets(use_.catalogEntries(), "/Outlines")), BOOKMARKS);
        entersStructure_ = false;
        const auto add = [&](Group group, const Objects& starts) {
            const Objects claimed = claimInOrder(withoutPages(starts), HEAD);
            sections_.head.insert(sections_.head.end(), claimed.begin(), claimed.end());
            sections_.groups[group] = claimed;
        };
        add(Sections::ENCRYPTION, targets(use_.trailerEntries(), "/Encrypt"));
        for (const EntryGroup& entry : headEntries) {
            add(entry.group, targets(use_.catalogEntries(), entry.key));
        }
        entersStructure_ = !sections_.bookmarksWithFirstPage;
    }

    void claimRest(Group group, const ObjectUse::Entries& entries, const std::string& key) {
        const Objects claimed = claimInOrder(withoutPages(targets(entries, key)), REST);
        Objects& objects = sections_.groups[group];
        objects.insert(objects.end(), claimed.begin(), claimed.end());
    }

    // Claims the objects of each thumbnail, its picture first. Objects that several thumbnails need stand
    // behind all thumbnails.
    void claimThumbnails() {
        constexpr std::uint32_t several = 0xFFFFFFFF;
        std::map<Index, std::uint32_t> owners;
        std::vector<std::pair<std::uint32_t, Index>> found;
        for (std::uint32_t page = 0; page < pages_.size(); ++page) {
            Objects starts;
            for (const ObjectUse::Reference reference : use_.referencesOf(pages_[page])) {
                if (reference.kind == ObjectUse::TO_THUMBNAIL && !use_.objects()[reference.target].isPage) {
                    starts.push_back(reference.target);
                }
            }
            walk(starts, [&](Index object) {
                const auto owner = owners.find(object);
                if (owner != owners.end()) {
                    return std::exchange(owner->second, several) != several;
                }
                if (places_[object] != NOWHERE) {
                    return false;
                }
                places_[object] = THUMBNAIL;
                sections_.isShown[object] = true;
                owners.emplace(object, page);
                found.emplace_back(page, object);
                return true;
            });
        }
        for (const auto& [page, object] : found) {
            (owners[object] == several ? sections_.sharedThumbnails : sections_.thumbnails[page])
                .push_back(object);
        }
    }

    // Finds out which objects belong to only one page, and which objects each page shares with others. When
    // many pages reach many objects, the search ends early. The file is still correct then, but a viewer may
    // need more time for some pages.
    void walkPages() {
        steps_ = 0;
        owners_.resize(use_.objects().size());
        std::size_t listed = 0;
        for (std::uint32_t page = 0; page < pages_.size() && steps_ < mostSteps; ++page) {
            if (page == firstPage_) {
                continue;
            }
            Objects& shared = sections_.sharedByPage[page];
            walk({pages_[page]}, [&](Index object) {
                Place& place = places_[object];
                switch (place) {
                    case HEAD:
                        return false;
                    case BOOKMARKS:  // links may share their targets with bookmarks
                        if (!sections_.bookmarksWithFirstPage) {
                            return false;
                        }
                        [[fallthrough]];
                    case FIRST_PAGE:
                    case SEVERAL_PAGES:
                        shared.push_back(object);
                        return true;
                    case REST:
                        place = SHOWN_REST;
                        owners_[object] = page;
                        sections_.isShown[object] = true;
                        return true;
                    case SHOWN_REST:
                        found_.push_back(object);
                        [[fallthrough]];
                    case ONE_PAGE:
                        if (object != pages_[page]) {
                            place = SEVERAL_PAGES;
                            sections_.sharedByPage[owners_[object]].push_back(object);
                            shared.push_back(object);
                        }
                        return true;
                    case THUMBNAIL:  // the thumbnail needs the object, too, but the page is more important
                    case NOWHERE:
                        place = ONE_PAGE;
                        owners_[object] = page;
                        found_.push_back(object);
                        return true;
                }
                return false;
            });
            listed += shared.size();
            if (listed > mostListed) {
                shared.clear();
            }
        }
    }

    // Puts the thumbnails into their group, without the objects that pages have claimed. When a page has
    // claimed the picture of a thumbnail, the thumbnail's other objects are placed like those that several
    // thumbnails need.
    void placeThumbnails() {
        const auto isTaken = [this](Index object) { return places_[object] != THUMBNAIL; };
        Objects& all = sections_.groups[Sections::THUMBNAILS];
        Objects& shared = sections_.sharedThumbnails;
        for (auto& [page, objects] : sections_.thumbnails) {
            const bool hasPicture = !isTaken(objects.front());
            std::erase_if(objects, isTaken);
            Objects& place = hasPicture ? all : shared;
            place.insert(place.end(), objects.begin(), objects.end());
            if (!hasPicture) {
                objects.clear();
            }
        }
        std::erase_if(sections_.thumbnails, [](const auto& thumbnail) { return thumbnail.second.empty(); });
        std::erase_if(shared, isTaken);
        all.insert(all.end(), shared.begin(), shared.end());
    }

    void sortPage(Objects& objects) const {
        if (!objects.empty()) {
            std::stable_sort(objects.begin() + 1, objects.end(), [this](Index a, Index b) {
                return use_.objects()[a].use < use_.objects()[b].use;
            });
        }
    }

    void placePages() {
        for (std::size_t page = 0; page < pages_.size(); ++page) {
            if (page != firstPage_) {
                sections_.pages[page].push_back(pages_[page]);
            }
        }
        for (const Index object : found_) {
            (places_[object] == ONE_PAGE ? sections_.pages[owners_[object]] : sections_.shared)
                .push_back(object);
        }
        for (Objects& page : sections_.pages) {
            sortPage(page);
        }
    }

    // Objects that no walk has claimed go into the group OTHERS, for example pages outside the page tree, and
    // the objects that only such pages use.
    void placeRest() {
        Objects& others = sections_.groups[Sections::OTHERS];
        for (Index object = 0; object < places_.size(); ++object) {
            if (places_[object] == NOWHERE && use_.objects()[object].exists) {
                others.push_back(object);
            }
        }
        for (int group = Sections::PAGE_TREE; group < Sections::groupCount; ++group) {
            Objects& objects = sections_.groups[static_cast<Group>(group)];
            std::erase_if(objects, [this](Index object) { return places_[object] == SEVERAL_PAGES; });
            sections_.rest.insert(sections_.rest.end(), objects.begin(), objects.end());
        }
    }

    const ObjectUse& use_;
    const std::size_t firstPage_;
    Objects pages_;
    Sections sections_;
    std::vector<Place> places_;
    std::vector<std::uint32_t> owners_;  // the page of each object that only one page uses
    // The objects that placePages() puts into `pages` or `shared`, in the order in which walkPages() found
    // them.
    Objects found_;
    std::vector<std::uint32_t> seen_;  // the last walk that reached each object
    std::uint32_t walkNumber_ = 0;
    bool entersStructure_ = true;  // whether walks follow references of the kind TO_STRUCTURE
    std::size_t steps_ = 0;
    Objects open_;
};

}  // namespace

Sections arrangeSections(const ObjectUse& use, const PreparedObjects& objects, std::size_t firstPage,
                         bool bookmarksWithFirstPage) {
    return Arranger(use, objects, firstPage, bookmarksWithFirstPage).run();
}

}  // namespace PDF_Linearizer
