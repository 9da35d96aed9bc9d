#include "operations/editing/collections.h"

#include "operations/documentFrame.h"
#include "operations/textBuffer.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

void QmStringObject::push(const std::u16string& text) {
    QmCollection::push(text);
}
void QmStringObject::push(const char16_t* text) {
    QmCollection::push(orEmpty(text));
}
void QmStringObject::push(const std::string& text) {
    QmCollection::push(quillmark::narrowToUtf16(text));
}
void QmStringObject::push(const char* text) {
    push(orEmpty(text));
}

void QmStreamObject::push(std::istream& stream) {
    QmCollection::push({std::make_shared<InputDocument>(stream)});
}

}  // namespace QMPlexaCP
