#include "pdfbase/signature/digestedStarts.h"

#include <iterator>

namespace PDF_Base {

// The longest digested start of the file that lies within the range.
DigestedStarts::Starts::const_iterator DigestedStarts::find(const CheckedByteRange& range,
                                                            const EVP_MD& algorithm) const {
    const int type = EVP_MD_get_type(&algorithm);
    const auto next = starts_.upper_bound({type, range.length1});
    return next != starts_.begin() && std::prev(next)->first.first == type ? std::prev(next) : starts_.end();
}

quillmark::DigestContextOwner DigestedStarts::digest(std::istream& file, const CheckedByteRange& range,
                                                     const EVP_MD& algorithm) {
    quillmark::DigestContextOwner whole(EVP_MD_CTX_new()), start(EVP_MD_CTX_new());
    const auto known = find(range, algorithm);
    const std::int64_t digested = known == starts_.end() ? 0 : known->first.second;
    const auto add = [&](std::string_view block) {
        return EVP_DigestUpdate(whole.get(), block.data(), block.size()) == 1;
    };
    if (!whole || !start ||
        (digested > 0 ? EVP_MD_CTX_copy_ex(whole.get(), known->second.get())
                      : EVP_DigestInit_ex(whole.get(), &algorithm, nullptr)) != 1 ||
        !readRange(file, digested, range.length1 - digested, add) ||
        EVP_MD_CTX_copy_ex(start.get(), whole.get()) != 1 ||
        !readRange(file, range.offset2, range.length2, add)) {
        return nullptr;
    }
    starts_.try_emplace({EVP_MD_get_type(&algorithm), range.length1}, std::move(start));
    return whole;
}

}  // namespace PDF_Base
