#include "pdfbase/io/sourceContents.h"

#include <algorithm>
#include <cstring>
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
            std::memcpy(to, fetched_.data() + position, static_cast<std::size_t>(count));
            return count;
        }
        // Callers read the same stream, too.
        users_->source->clear();
        users_->source->seekg(position_ + position);
        users_->source->read(to, count);
        return users_->source->gcount();
    }

    void fetch() {
        std::vector<char> bytes(static_cast<std::size_t>(length_));
        length_ = std::max<std::int64_t>(read(0, bytes.data(), length_), 0);
        fetched_ = std::move(bytes);
    }

private:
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
