#include "portability/compound/kvlOle.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "platform/regularFile.h"
#include "portability/compound/compoundFile.h"
#include "portability/kvl.h"

namespace {

using quillmark::CompoundEntry;
using quillmark::CompoundFile;

class FileSource : public quillmark::ByteSource {
public:
    explicit FileSource(const char* path) : file_(path) {}
    bool isOpen() const { return file_.isOpen(); }
    std::int64_t size() override { return file_.size(); }
    std::size_t read(std::int64_t offset, std::span<std::uint8_t> bytes) override {
        return file_.read(offset, bytes);
    }

private:
    quillmark::RegularFile file_;
};

struct OpenFile {
    explicit OpenFile(const char* path) : source(path) {}

    FileSource source;
    std::unique_ptr<CompoundFile> file;
    std::vector<std::string> names;  // the names of all entries, in Shift_JIS
};

// The name in Shift_JIS. Characters that KVL_unicodetosjis() can't convert, such as the control character
// before "SummaryInformation", keep only their lower byte.
std::string toShiftJis(const CompoundEntry& entry) {
    std::string name;
    const std::size_t units = entry.nameLength / 2U;
    for (std::size_t index = 0; index + 1 < units; ++index) {
        const std::uint16_t code = KVL_unicodetosjis(entry.name[index]);
        if (code > 0xFF) {
            name += static_cast<char>(code >> 8);
        }
        name += static_cast<char>(code == 0 ? entry.name[index] : code);
    }
    return name;
}

}  // namespace

struct Kvl2OleFile {
    std::unique_ptr<OpenFile> owned;  // null in the handle of a storage
    OpenFile* open = nullptr;
    std::size_t entry = 0;
    Kvl2OleFile* parent = nullptr;
    int openChildren = 0;

    std::int32_t find(const char* name) const {
        return open->file->find(open->file->entry(entry).child,
                                [&](std::size_t id) { return open->names[id] == name; });
    }
};

struct Kvl2OleStream {
    quillmark::CompoundStream stream;
    Kvl2OleFile* parent;
    std::int64_t position = 0;
};

Kvl2OleFile* KVL_2OLEopen(const char* path) {
    auto open = std::make_unique<OpenFile>(path);
    if (!open->source.isOpen()) {
        return nullptr;
    }
    open->file = CompoundFile::open(open->source, CompoundFile::ByteOrder::littleEndian);
    if (!open->file) {
        return nullptr;
    }
    const std::size_t none = open->file->entryCount();
    std::size_t root = none;
    for (std::size_t id = 0; id < none; ++id) {
        const CompoundEntry entry = open->file->entry(id);
        if (entry.nameLength % 2 != 0) {
            return nullptr;
        }
        open->names.push_back(toShiftJis(entry));
        if (root == none && (entry.type == CompoundEntry::root || open->names.back() == "Root Entry")) {
            root = id;
        }
    }
    if (root == none || open->file->entry(root).child < 0) {
        return nullptr;
    }
    auto handle = std::make_unique<Kvl2OleFile>();
    handle->open = open.get();
    handle->owned = std::move(open);
    handle->entry = root;
    return handle.release();
}

int KVL_2OLEclose(Kvl2OleFile* file) {
    if (file->openChildren > 0) {
        return 4096;
    }
    delete file;
    return 1;
}

Kvl2OleFile* KVL_2OLEopenStorage(Kvl2OleFile* parent, const char* name) {
    const std::int32_t id = parent->find(name);
    if (id < 0) {
        return nullptr;
    }
    ++parent->openChildren;
    return new Kvl2OleFile{nullptr, parent->open, static_cast<std::size_t>(id), parent};
}

int KVL_2OLEcloseStorage(Kvl2OleFile* storage) {
    if (storage->openChildren > 0) {
        return 0;
    }
    --storage->parent->openChildren;
    delete storage;
    return 1;
}

Kvl2OleStream* KVL_2OLEopenStream(Kvl2OleFile* parent, const char* name) {
    const std::int32_t id = parent->find(name);
    if (id < 0) {
        return nullptr;
    }
    CompoundFile& file = *parent->open->file;
    const CompoundEntry entry = file.entry(static_cast<std::size_t>(id));
    if (entry.type != CompoundEntry::stream) {
        return nullptr;
    }
    quillmark::CompoundStream stream(file, entry);
    if (!stream.chain().isWhole || (stream.size() > 0 && !stream.locate(0))) {
        return nullptr;
    }
    ++parent->openChildren;
    return new Kvl2OleStream{std::move(stream), parent};
}

int KVL_2OLEcloseStream(Kvl2OleStream* stream) {
    --stream->parent->openChildren;
    delete stream;
    return 1;
}

int32_t KVL_2OLEreadStream(Kvl2OleStream* stream, void* buffer, int32_t count) {
    const auto size = static_cast<std::size_t>(std::max(count, 0));
    const std::size_t read =
        stream->stream.read(stream->position, {static_cast<std::uint8_t*>(buffer), size});
    stream->position += static_cast<std::int64_t>(read);
    return static_cast<std::int32_t>(read);
}

int64_t KVL_2OLEseekStream(Kvl2OleStream* stream, int64_t offset, int16_t origin) {
    const std::int64_t size = stream->stream.size();
    if (origin < 0 || origin > 2) {
        return -1;
    }
    const std::int64_t start = origin == 0 ? 0 : origin == 1 ? stream->position : size;
    // `start` is never negative and never above `size`, so the subtractions can't overflow.
    const std::int64_t target = std::clamp(offset, -start, size - start) + start;
    if (target < size && !stream->stream.locate(target)) {
        return -1;
    }
    return stream->position = target;
}

int KVL_2OLEGetClassID(const Kvl2OleFile* storage, void* classId) {
    const CompoundEntry entry = storage->open->file->entry(storage->entry);
    std::memcpy(classId, entry.classId.data(), entry.classId.size());
    return 1;
}
