#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "agents/text_layout.h"
#include "agents/ui_parts.h"

class Gallery;

// A font, a colour and a weight.
struct TextStyle {
    std::string fontName;  // of a sprite file, without its ending
    std::uint8_t red = 128;
    std::uint8_t green = 128;
    std::uint8_t blue = 128;
    bool isBold = false;

    bool HasColour() const { return red != 128 || green != 128 || blue != 128; }
};

// Shows a text over its image, page by page. "<tint 255 0 0>" in the text colours what follows.
class UITextPart : public UIPartWithClonedImage {
public:
    UITextPart() { partFlags = plain | takesMessages | text; }
    // Throws when the gallery or the font can't be loaded.
    UITextPart(const PartPicture& picture, const TextStyle& style);

    virtual void SetText(const std::string& /*markedUp*/) {}
    const std::string& GetText() const { return shownText; }  // without the tints
    void SetFormat(const TextFormat& newFormat);              // is seen when the text is next drawn

    std::int32_t GetPage() const { return currentPage; }
    std::int32_t CountPages();
    void ShowPage(std::int32_t page);  // nothing for one that isn't there

    // Throws in the strict dialect when the font has no image for a character.
    void Draw();

    PERSISTENT_MEMBERS(UITextPart)

protected:
    void SetMarkedUpText(const std::string& source);
    // To be called after a change of the text, with every use of the layout.
    void TextChanged() { isLaidOut = false; }
    const TextLayout& GetLayout();
    const FontMetrics& GetMetrics() const { return metrics; }
    // Null when the file has gone, or holds no images.
    const Gallery* FindFont(const std::array<std::int32_t, 5>& tint);
    static constexpr std::array<std::int32_t, 5> neutral{128, 128, 128, 128, 128};

    std::string shownText;
    TextFormat format;

private:
    struct TintRun {
        std::int32_t start = 0;  // in the shown text
        std::array<std::int32_t, 5> tint = neutral;
    };
    void AddTagOrText(const std::string& tag);
    void DrawTextLine(Bitmap& canvas, const TextLayout::Line& line, std::int32_t yOffset);
    template <class Record>
    void DescribeStyle(Record& record);

    TextStyle style;
    std::string fontPath;  // found when it is first needed
    std::vector<TintRun> tintRuns;
    std::string markup;  // the text as it was last set
    std::int32_t currentPage = 0;

    TextLayout layout;
    FontMetrics metrics;
    const Gallery* measuredFont = nullptr;  // only compared: a font may be loaded anew
    bool isLaidOut = false;
};

// A text that only scripts change.
class UIFixedText : public UITextPart {
public:
    using UITextPart::UITextPart;
    void SetText(const std::string& markedUp) override;
    const char* GetClassName() const override { return "UIFixedText"; }
};
