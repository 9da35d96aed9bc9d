#include "contents/textEffects.h"

#include <cmath>

#include "pdfbase/fonts/font.h"

namespace PDF_Base {

TextEffect::~TextEffect() = default;

// Writes a slanted text matrix that begins where the text begins, so that slanting doesn't move the text.
void ItalicSimulation::apply(const icu::UnicodeString&) {
    constexpr double slant = 0.213;
    PDFContentByte::TextPosition here = writer_.position_;
    here.move(here.shownX, here.shownY);
    const auto& [a, b, c, d, x, y] = here.matrix;
    writer_.writeLine({a, b, c + slant * a, d + slant * b, x, y}, " Tm");
}

// Writes an upright text matrix that begins where the text ends. A viewer now takes this place for the
// beginning of the line, so gapX and gapY keep the distance from the true beginning.
void ItalicSimulation::finish() {
    PDFContentByte::TextPosition& here = writer_.position_;
    here.move(here.shownX, here.shownY);
    here.gapX += here.shownX;
    here.gapY += here.shownY;
    here.shownX = 0;
    here.shownY = 0;
    writer_.writeLine(here.matrix, " Tm");
}

void BoldSimulation::apply(const icu::UnicodeString&) {
    writer_.setLineWidth(std::fabs(writer_.getFont()->getSize()) * 0.01F);
    if (isFilledOnly()) {
        writer_.setTextRenderingMode(before_.textMode + 2);
        writer_.strokeWith(before_.fill);
    }
}

void BoldSimulation::finish() {
    if (isFilledOnly()) {
        writer_.setTextRenderingMode(before_.textMode);
        writer_.strokeWith(before_.stroke);
    }
    writer_.setLineWidth(static_cast<float>(before_.lineWidth));
}

TextEffectList::TextEffectList(PDFContentByte& writer) {
    const BaseFont& font = *writer.getFont()->getFontDetail()->getBaseFont();
    if (font.getSimulateItalic()) {
        effects_.push_back(std::make_unique<ItalicSimulation>(writer));
    }
    if (font.getSimulateBold()) {
        effects_.push_back(std::make_unique<BoldSimulation>(writer));
    }
}

void TextEffectList::apply(const icu::UnicodeString& text) {
    for (const auto& effect : effects_) {
        effect->apply(text);
    }
}

void TextEffectList::finish() {
    for (const auto& effect : effects_) {
        effect->finish();
    }
}

}  // namespace PDF_Base
