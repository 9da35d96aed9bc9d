#pragma once

#include <unicode/unistr.h>

#include <memory>
#include <vector>

#include "contents/contentWriter.h"

namespace PDF_Base {

// An effect on one text. apply() writes the operators in front of the text, finish() those behind the text.
class TextEffect {
public:
    virtual ~TextEffect();
    virtual void apply(const icu::UnicodeString& text) = 0;
    virtual void finish() = 0;
};

// Slants the letters of a text when there is no italic font for it.
class ItalicSimulation : public TextEffect {
public:
    explicit ItalicSimulation(PDFContentByte& writer) : writer_(writer) {}
    void apply(const icu::UnicodeString& text) override;
    void finish() override;

private:
    PDFContentByte& writer_;
};

// Makes text bolder when there is no bold font for it, by drawing its outlines, too.
class BoldSimulation : public TextEffect {
public:
    explicit BoldSimulation(PDFContentByte& writer) : writer_(writer), before_(writer.paint_) {}
    void apply(const icu::UnicodeString& text) override;
    void finish() override;

private:
    bool isFilledOnly() const { return before_.textMode == 0 || before_.textMode == 4; }

    PDFContentByte& writer_;
    PDFContentByte::PaintState before_;
};

// All effects that the writer's current font needs.
class TextEffectList : public TextEffect {
public:
    explicit TextEffectList(PDFContentByte& writer);
    void apply(const icu::UnicodeString& text) override;
    void finish() override;

private:
    std::vector<std::unique_ptr<TextEffect>> effects_;
};

}  // namespace PDF_Base
