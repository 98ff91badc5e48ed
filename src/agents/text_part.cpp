#include "agents/text_part.h"

#include <algorithm>
#include <sstream>

#include "display/cloned_entity_image.h"
#include "display/display_engine.h"
#include "foundation/file_path.h"
#include "foundation/log.h"
#include "foundation/this_game.h"
#include "foundation/word_filter.h"
#include "images/font_cache.h"
#include "images/gallery.h"
#include "images/picture_names.h"

namespace {

constexpr std::int32_t firstCharacter = 32;

// For a character that the font lacks there is a blank, the first one.
Bitmap& FindGlyph(const Gallery& font, std::uint32_t number) {
    return *font.GetBitmap(number < font.GetCount() ? number : 0);
}

}  // namespace

UITextPart::UITextPart(const PartPicture& picture, const TextStyle& textStyle)
    : UIPartWithClonedImage(picture), style(textStyle) {
    partFlags = plain | takesMessages | text;
    fontPath = MakeSpriteFilePath(style.fontName).GetLocation();
    FontCache::GetFont(fontPath, 128, 128, 128, 128, 128);
}

// ---- Text ---------------------------------------------------------------------------------------

void UITextPart::SetMarkedUpText(const std::string& source) {
    markup = source;
    tintRuns.clear();
    shownText.clear();
    bool isInTag = false;
    std::string tag;
    for (const char c : source) {
        if (c == '<') {
            if (isInTag) shownText += '<' + tag;
            isInTag = true;
            tag.clear();
        } else if (c == '>' && isInTag) {
            AddTagOrText(tag);
            isInTag = false;
        } else {
            (isInTag ? tag : shownText) += c;
        }
    }
    if (isInTag) shownText += '<' + tag;
    TextChanged();
}

// A tag that is none of ours is text.
void UITextPart::AddTagOrText(const std::string& tag) {
    std::istringstream words(tag);
    std::string name;
    words >> name;
    if (name != "tint") {
        shownText += '<' + tag + '>';
        return;
    }
    TintRun run{static_cast<std::int32_t>(shownText.size())};
    for (std::int32_t& value : run.tint) {
        if (!(words >> value)) {
            value = 128;
            break;
        }
    }
    tintRuns.push_back(run);
}

void UITextPart::SetFormat(const TextFormat& newFormat) {
    format = newFormat;
    format.KeepInRange();
    TextChanged();
}

void UIFixedText::SetText(const std::string& markedUp) {
    std::string source = markedUp;
    WordFilter::Apply(source);
    SetMarkedUpText(source);
    ShowPage(0);
}

// ---- Layout -------------------------------------------------------------------------------------

const Gallery* UITextPart::FindFont(const std::array<std::int32_t, 5>& tint) {
    if (fontPath.empty()) fontPath = MakeSpriteFilePath(style.fontName).GetLocation();
    try {
        return FontCache::GetGallery(
            FontCache::GetFont(fontPath, tint[0], tint[1], tint[2], tint[3], tint[4]));
    } catch (const BasicException& error) {
        // A world outlives its files. The text stays, and is seen again when the font is back.
        FlightRecorder::Log(FlightRecorder::Fatal, "%s", error.what());
        return nullptr;
    }
}

const TextLayout& UITextPart::GetLayout() {
    const Gallery* font = FindFont(neutral);
    if (isLaidOut && font == measuredFont) return layout;
    metrics = {};
    if (font && font->GetCount() > 0) {
        const std::int32_t spacing = style.isBold ? 1 : 0;
        for (std::uint32_t i = 0; i + firstCharacter < metrics.widths.size(); ++i)
            metrics.widths[i + firstCharacter] = FindGlyph(*font, i).width + spacing;
        metrics.height = font->GetBitmap(0)->height;
    }
    const Bitmap* canvas = GetCanvas();
    layout.Build(shownText, metrics, canvas ? Point{canvas->width, canvas->height} : Point{},
                 format);
    measuredFont = font;
    isLaidOut = true;
    return layout;
}

std::int32_t UITextPart::CountPages() {
    return static_cast<std::int32_t>(GetLayout().pages.size());
}

void UITextPart::ShowPage(std::int32_t page) {
    if (page < 0 || page >= CountPages()) return;
    currentPage = page;
    Draw();
}

// ---- Drawing ------------------------------------------------------------------------------------

void UITextPart::Draw() {
    Bitmap* canvas = GetCanvas();
    if (!canvas) return;
    secondImage->GetSprite().ClearCanvas();
    GetLayout();
    currentPage = std::clamp(currentPage, 0, CountPages() - 1);
    const TextLayout::Page page = layout.pages[static_cast<std::size_t>(currentPage)];
    std::int32_t yOffset = 0;
    const std::int32_t vertical = format.justification & (TextFormat::bottom | TextFormat::middle);
    if (vertical == TextFormat::bottom || vertical == TextFormat::middle) {
        yOffset = canvas->height - (page.endLine - page.firstLine) * metrics.height -
                  format.topMargin - format.bottomMargin;
        if (vertical == TextFormat::middle) yOffset /= 2;
    }
    for (std::int32_t line = page.firstLine; line < page.endLine; ++line)
        DrawTextLine(*canvas, layout.lines[static_cast<std::size_t>(line)], yOffset);
}

void UITextPart::DrawTextLine(Bitmap& canvas, const TextLayout::Line& line, std::int32_t yOffset) {
    const std::string_view characters = std::string_view(shownText).substr(
        static_cast<std::size_t>(line.start), static_cast<std::size_t>(line.end - line.start));
    std::int32_t x = JustifyLine(metrics.WidthOf(characters), canvas.width, format);
    const std::int32_t y = line.y + yOffset;
    if (y + metrics.height > canvas.height) return;

    DisplayEngine& engine = DisplayEngine::Instance();
    const Gallery* font = FindFont({style.red, style.green, style.blue, 128, 128});
    auto run = tintRuns.begin();
    std::int32_t place = line.start - 1;
    for (const char c : characters) {
        ++place;
        const auto next = std::find_if(run, tintRuns.end(),
                                       [place](const TintRun& each) { return each.start > place; });
        if (next != run) font = FindFont(std::prev(next)->tint);
        run = next;
        const auto code = static_cast<unsigned char>(c);
        if (code < firstCharacter) continue;
        if (!font || font->GetCount() == 0) return;
        const std::int32_t bold = style.isBold ? 1 : 0;
        const std::int32_t width = metrics.WidthOf(c) - bold;
        if (x + width > canvas.width) return;
        Bitmap& glyph = FindGlyph(*font, static_cast<std::uint32_t>(code - firstCharacter));
        engine.BlitBitmap(canvas, {x, y}, glyph, 0, 0);
        if (bold && x + width + 1 <= canvas.width) {
            engine.BlitBitmap(canvas, {x + 1, y}, glyph, 0, 0, true);
        }
        x += width + bold;
    }
}

// ---- Saving -------------------------------------------------------------------------------------

template <class Record>
void UITextPart::DescribeStyle(Record& r) {
    if (r.Version() >= ArchiveVersion::TextStyles) {
        r.Byte(style.red);
        r.Byte(style.green);
        r.Byte(style.blue);
        std::int32_t hasColour = style.HasColour();
        r.Int(hasColour);
        r.Int(style.isBold);
    } else if (thisGame.dialect == Dialect::DirectDisplay) {
        constexpr std::int32_t boldWeight = 700, normalWeight = 400;
        std::int32_t unused = 0;
        std::int32_t colour = style.red | style.green << 8 | style.blue << 16;
        std::int32_t weight = style.isBold ? boldWeight : normalWeight;
        r.Int(unused);
        r.Int(unused);
        r.Int(colour);
        r.Int(weight);
        style.red = static_cast<std::uint8_t>(colour);
        style.green = static_cast<std::uint8_t>(colour >> 8);
        style.blue = static_cast<std::uint8_t>(colour >> 16);
        style.isBold = weight == boldWeight;
    }
}

template <class Record>
void UITextPart::Describe(Record& r) {
    for (std::int32_t* value :
         {&format.leftMargin, &format.topMargin, &format.rightMargin, &format.bottomMargin,
          &format.lineSpacing, &format.characterSpacing, &format.justification}) {
        r.Int(*value);
    }
    r.Text(shownText);
    r.Text(style.fontName);
    // The layout as it was. It is made anew before it is used.
    r.List(layout.lines, [](Record& each, TextLayout::Line& line) {
        each.Int(line.start);
        each.Int(line.end);
        each.Int(line.y);
    });
    r.List(layout.pages, [](Record& each, TextLayout::Page& page) {
        each.Int(page.firstLine);
        each.Int(page.endLine);
    });
    r.Int(currentPage);
    DescribeStyle(r);
    r.Since(ArchiveVersion::Markup).Text(markup);
    if constexpr (Record::Reading()) {
        // Players may have changed the text since it was set. The tints stay where they were.
        const std::string edited = shownText;
        SetMarkedUpText(std::string(markup));
        shownText = edited;
        format.KeepInRange();
        if (!ClonedEntityImage::HoldsImages(r.Archive())) Draw();
    }
}
DERIVED_PERSISTENT_RECORD(UITextPart, UIPartWithClonedImage)
REGISTER_PERSISTENT_CLASS(UIFixedText)
