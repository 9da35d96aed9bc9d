#include "pdfbase/io/sourceContents.h"

#include "pdfbase/object/failure.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <vector>

namespace PDF_Base {

class SourceContents::Content : public ContentSource {
public:
    Content(std::shared_ptr<Users> users, std::int64_t position, std::int64_t length)
        : users_(std::move(users)), position_(position), length_(length) {
        users_->contents.insert(this);
    }
    ~Content() override { users_->contents.erase(this); }
    Content(const Content&) = delete;
    Content& operator=(const Content&) = delete;

    std::int64_t length() const override { return length_; }

    std::int64_t read(std::int64_t position, char* to, std::int64_t count) override {
        if (position < 0 || position >= length_) {
            return 0;
        }
        count = std::min(count, length_ - position);
        if (!users_->source) {
            if (fetched_.empty()) {
                throw lost();
            }
            std::memcpy(to, fetched_.data() + position, static_cast<std::size_t>(count));
            return count;
        }
        // The rest of the library reads the same stream, and may leave it anywhere and in any state.
        users_->source->clear();
        users_->source->seekg(position_ + position);
        users_->source->read(to, count);
        if (users_->source->gcount() == 0) {
            throw lost();
        }
        return users_->source->gcount();
    }

    // Reads the content into memory, while the source still exists. The document is being closed, so nobody
    // can be told of a failure now. After a failure, the next read() throws.
    void fetch() {
        try {
            std::vector<char> bytes(static_cast<std::size_t>(length_));
            for (std::int64_t done = 0; done < length_;) {
                done += read(done, bytes.data() + done, length_ - done);
            }
            fetched_ = std::move(bytes);
        } catch (const std::exception&) {  // fetched_ stays empty
        }
    }

private:
    // The bytes existed when the document was loaded. A save must fail when they are gone, rather than write
    // only a part of them.
    static Failure lost() { return {Failure::READING, "The document can't be read any more"}; }

    std::shared_ptr<Users> users_;
    std::int64_t position_;
    std::int64_t length_;
    std::vector<char> fetched_;
};

SourceContents::SourceContents(std::istream& source) : users_(std::make_shared<Users>()) {
    users_->source = &source;
}

SourceContents::~SourceContents() {
    for (Content* content : users_->contents) {
        content->fetch();
    }
    users_->source = nullptr;
}

std::shared_ptr<ContentSource> SourceContents::contentAt(std::int64_t position, std::int64_t length) {
    return std::make_shared<Content>(users_, position, length);
}

}  // namespace PDF_Base
