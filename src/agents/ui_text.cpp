#include "agents/ui_text.h"

#include <algorithm>
#include <array>

#include "agents/compound_agent.h"
#include "agents/pointer_agent.h"
#include "display/input_event_queue.h"
#include "display/sprite_placement.h"
#include "foundation/log.h"
#include "foundation/numbers.h"
#include "foundation/word_filter.h"
#include "images/gallery.h"
#include "images/picture_names.h"
#include "platform/clipboard.h"
#include "platform/system_text.h"
#include "platform/virtual_keys.h"
#include "world/world.h"

namespace {

constexpr std::array<std::uint8_t, 13> caretAnimation{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 255};

}  // namespace

UIText::UIText(const PartPicture& picture, const TextStyle& style, std::int32_t message)
    : UITextPart(picture, style), messageId(message) {
    partFlags = editable;
}

void UIText::SetText(const std::string& markedUp) {
    std::string source = markedUp;
    WordFilter::Apply(source);
    SetMarkedUpText(source);
    caretIndex = static_cast<std::int32_t>(shownText.size());
    ShowPage(0);
    PlaceCaret();
}

void UIText::Redraw() {
    Draw();
    PlaceCaret();
}

// ---- The part and its caret ---------------------------------------------------------------------

void UIText::UpdatePosition(Vector2 agentPosition) {
    UITextPart::UpdatePosition(agentPosition);
    PlaceCaret();
}

std::int32_t UIText::GetCaretPlane() const {
    return ToInt32(std::int64_t{secondImage->GetPlane()} + 1);
}

void UIText::SetPlane(std::int32_t principalPlane) {
    UITextPart::SetPlane(principalPlane);
    if (caretImage && secondImage) caretImage->SetPlane(GetCaretPlane());
}

void UIText::ChangeImages(const ImageChange& change) {
    UITextPart::ChangeImages(change);
    if (!caretImage) return;
    change(*caretImage);
    PlaceCaret();
}

bool UIText::Animate() {
    const bool isAnimated = UITextPart::Animate();
    if (!caretImage) return isAnimated;
    caretImage->StepAnimation();
    return true;
}

// The line of the first page that the caret is on.
std::size_t UIText::FindCaretLine() {
    const TextLayout& layout = GetLayout();
    const auto count = static_cast<std::size_t>(layout.pages.front().endLine);
    for (std::size_t i = 0; i < count; ++i) {
        const TextLayout::Line& line = layout.lines[i];
        if (line.start <= caretIndex && caretIndex <= line.end) return i;
    }
    return count - 1;
}

// The text may be drawn larger, turned or mirrored, all about its centre. The caret stays at its
// place within the text, and is drawn the same way.
void UIText::PlaceCaret() {
    if (!caretImage || !secondImage) return;
    const TextLayout::Line line = GetLayout().lines[FindCaretLine()];
    const std::string_view characters = std::string_view(shownText).substr(
        static_cast<std::size_t>(line.start), static_cast<std::size_t>(line.end - line.start));
    const auto before = static_cast<std::size_t>(std::max(caretIndex - line.start, 0));
    constexpr std::int32_t overhang = 2, distanceBehindEnd = 3;
    const FontMetrics& font = GetMetrics();
    std::int32_t x = JustifyLine(font.WidthOf(characters), secondImage->GetWidth(), format) +
                     font.WidthOf(characters.substr(0, before)) - overhang;
    if (caretIndex > line.end) x += distanceBehindEnd;

    const Vector2 size{static_cast<float>(secondImage->GetWidth()),
                       static_cast<float>(secondImage->GetHeight())};
    const Vector2 half{static_cast<float>(caretImage->GetWidth()) / 2,
                       static_cast<float>(caretImage->GetHeight()) / 2};
    Vector2 centre = Vector2{static_cast<float>(x), static_cast<float>(line.y)} + half;
    const Sprite& surface = secondImage->GetSprite();
    if (surface.mirrorAll) centre.x = size.x - centre.x;
    if (surface.flipAll) centre.y = size.y - centre.y;
    caretImage->TakeEffectsOf(*secondImage);
    const DrawOptions& options = surface.Options();
    if (options.HasEffects() && size.x > 0 && size.y > 0) {
        const SpritePlacement placement(options, size.x, size.y);
        const Vector2 growth{placement.size.x / size.x, placement.size.y / size.y};
        const Vector2 arm{(centre.x - size.x / 2) * growth.x, (centre.y - size.y / 2) * growth.y};
        centre = size * 0.5f + placement.shift +
                 Vector2{placement.cosine * arm.x - placement.sine * arm.y,
                         placement.sine * arm.x + placement.cosine * arm.y};
        caretImage->ClearPivot();
        if (options.UseSize) {
            caretImage->SetStretch(ToInt32(2 * half.x * growth.x), ToInt32(2 * half.y * growth.y),
                                   true);
        }
    }
    const Point corner = secondImage->GetPosition();
    caretImage->SetPosition(corner.x + ToInt32(std::floor(centre.x - half.x)),
                            corner.y + ToInt32(std::floor(centre.y - half.y)));
}

// ---- Focus --------------------------------------------------------------------------------------

void UIText::HandleMessage(const WorldMessage& message) {
    const AgentHandle clicker = GetClicker(message);
    if (clicker.IsLive() && IsHit(GetPointOn(*this, clicker), false)) MoveFocus(this);
}

void UIText::ShowCaret() {
    if (!image || !secondImage) return;
    caretImage = nullptr;
    const Point place = image->GetPosition();
    caretImage = std::make_unique<EntityImage>(MakeSpriteFilePath("cursor"), 0, GetCaretPlane(),
                                               place.x, place.y, 0);
    caretImage->SetAnimation(caretAnimation);
    caretImage->SetDrawKind(secondImage->GetDrawKind());
    caretImage->SetCameraShy(image->GetSprite().cameraShy);
    if (!secondImage->IsInMainCamera()) caretImage->HideFromMainCamera();
    if (!secondImage->GetShaderName().empty()) {
        const ShaderParams params =
            secondImage->GetSprite().GetShader().params.value_or(ShaderParams{});
        caretImage->SetShader(secondImage->GetShaderName(), &params);
        caretImage->SetShaderExtent(secondImage->GetShaderExtent());
    }
    PlaceCaret();
    StartAnimating();
}

void UIText::GainFocus() {
    Draw();
    ShowCaret();
}

bool UIText::LoseFocus() {
    caretImage = nullptr;
    Draw();
    return true;
}

// A text that waits far outside the view, empty, is no place to write in.
bool UIText::AllowsScrollKeys() const {
    constexpr std::int32_t farOutside = -10000;
    return image && image->GetPosition().x < farOutside && shownText.empty();
}

// ---- Writing ------------------------------------------------------------------------------------

bool UIText::Insert(char character) {
    constexpr std::int32_t lowestGlyph = 4;  // lower ones stand for characters that a font lacks
    if (character != '\n') {
        const Gallery* font = FindFont(neutral);
        const auto glyph = static_cast<std::uint32_t>(static_cast<unsigned char>(character)) - 32;
        if (!font || glyph >= font->GetCount() || font->GetBitmap(glyph)->height <= lowestGlyph) {
            return false;
        }
    }
    const auto place = static_cast<std::size_t>(caretIndex);
    shownText.insert(place, 1, character);
    TextChanged();
    if (CountPages() > 1) {
        shownText.erase(place, 1);
        TextChanged();
        return false;
    }
    ++caretIndex;
    Redraw();
    return true;
}

bool UIText::HandleChar(std::int32_t character) {
    if (character >= 32 && character <= 255) return Insert(static_cast<char>(character));
    if (character == Key::enter || character == '\n') {
        if (messageId == -1) return Insert('\n');
        if (messageId < 1 || character == '\n') return false;
        const VEXOVar& zero = VEXOVar::NoParameter;
        World::Current()->WriteMessage(owner, owner, messageId, zero, zero, 0);
        return true;
    }
    if (character != Key::backspace || caretIndex < 1) return false;
    shownText.erase(static_cast<std::size_t>(--caretIndex), 1);
    TextChanged();
    Redraw();
    return true;
}

bool UIText::HandleKeyDown(const InputEventQueue::Event& key) {
    const std::int32_t virtualKey = key.x;
    if (virtualKey == 'C' && key.withCtrl && !key.withShift) {
        Copy();
        return false;
    }
    if (virtualKey == 'V' && key.withCtrl) {
        Paste();
        return true;
    }
    if (virtualKey == Key::del && caretIndex < std::ssize(shownText)) {
        shownText.erase(static_cast<std::size_t>(caretIndex), 1);
        TextChanged();
        Redraw();
        return true;
    }
    if (!MoveCaretByKey(virtualKey)) return false;
    PlaceCaret();
    return true;
}

bool UIText::MoveCaretByKey(std::int32_t virtualKey) {
    const auto length = static_cast<std::int32_t>(shownText.size());
    const TextLayout& layout = GetLayout();
    const std::size_t line = FindCaretLine();
    switch (virtualKey) {
        case Key::left:
            if (caretIndex == 0) return false;
            --caretIndex;
            return true;
        case Key::right:
            if (caretIndex == length) return false;
            ++caretIndex;
            return true;
        case Key::up:
            caretIndex = line > 0 ? layout.lines[line - 1].start : 0;
            return true;
        case Key::down: {
            const auto next = static_cast<std::int32_t>(line) + 1;
            caretIndex =
                next < layout.pages.front().endLine ? layout.lines[line + 1].start : length;
            return true;
        }
        default:
            return false;
    }
}

// ---- Clipboard ----------------------------------------------------------------------------------

// The text under the hand, if there is one: also those that can't be written in can be copied.
void UIText::Copy() const {
    const std::string* copied = &shownText;
    if (PointerAgentHandle.IsValid()) {
        const PointerAgent& pointer = PointerAgentHandle.GetPointerAgentReference();
        AgentHandle below = pointer.FindAgentUnderPointer();
        if (below.IsCompoundAgent()) {
            const CompoundAgent& agent = below.GetCompoundAgentReference();
            const CompoundPart* part =
                agent.GetPart(agent.FindPartAt(pointer.GetHotspotForAgent(below)));
            if (part && part->Is(text)) copied = &static_cast<const UITextPart*>(part)->GetText();
        }
    }
    SetClipboardText(ToUtf8(*copied));
}

// As if it were typed, so that scripts that listen to the keyboard notice.
void UIText::Paste() const {
    for (const char c : DecodeText(GetClipboardText())) {
        const std::int32_t code = static_cast<unsigned char>(c);
        constexpr int spacesForTab = 4;
        if (code == '\t') {
            for (int i = 0; i < spacesForTab; ++i)
                inputEventQueue.Add({InputEventQueue::character, ' '});
        } else if (code == '\n' || code >= ' ') {
            inputEventQueue.Add({InputEventQueue::character, code});
        }
    }
}

// ---- Saving -------------------------------------------------------------------------------------

// A world outlives its files: without the caret's, it is loaded all the same.
void UIText::TakeFocusAfterLoad() {
    try {
        MoveFocus(this);
    } catch (const BasicException& error) {
        FlightRecorder::Log(FlightRecorder::Fatal, "%s", error.what());
    }
}

template <class Record>
void UIText::Describe(Record& r) {
    bool hasFocus = focus == this;
    r.Int(messageId);
    r.Own(caretImage);
    r.Since(ArchiveVersion::Carets).Int(caretIndex);
    r.Int(hasFocus);
    if constexpr (Record::Reading()) {
        caretIndex = std::clamp(caretIndex, 0, static_cast<std::int32_t>(shownText.size()));
        caretImage = nullptr;
        // A copy doesn't take the keyboard away from the text that is being written.
        if (hasFocus && !focus) TakeFocusAfterLoad();
    }
}
DERIVED_PERSISTENT_RECORD(UIText, UITextPart)
