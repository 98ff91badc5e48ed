#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "agents/text_part.h"
#include "display/translated_char_target.h"

// A text that the player writes, one page at most. A click gives it the keyboard; it shows a caret
// as long as it has that.
class UIText : public UITextPart, public TranslatedCharTarget {
public:
    UIText() { partFlags = editable; }
    UIText(const PartPicture& picture, const TextStyle& style, std::int32_t messageId);

    void SetText(const std::string& markedUp) override;

    // As a part
    void UpdatePosition(Vector2 agentPosition) override;
    void SetPlane(std::int32_t principalPlane) override;
    void ChangeImages(const ImageChange& change) override;
    bool Animate() override;
    void HandleMessage(const WorldMessage& message) override;

    // As the owner of the keyboard
    bool HandleChar(std::int32_t character) override;
    bool HandleKeyDown(const InputEventQueue::Event& key) override;
    bool AllowsScrollKeys() const override;
    bool LoseFocus() override;
    void GainFocus() override;

    PERSISTENT_MEMBERS(UIText)

private:
    static constexpr std::int32_t editable = plain | takesMessages | text | editableText;

    bool Insert(char character);
    bool MoveCaretByKey(std::int32_t virtualKey);
    std::size_t FindCaretLine();
    void ShowCaret();
    void PlaceCaret();
    std::int32_t GetCaretPlane() const;
    void Redraw();
    void TakeFocusAfterLoad();
    void Copy() const;
    void Paste() const;

    // What Return does: sends that message, starts a new line (-1), or nothing (0).
    std::int32_t messageId = 0;
    std::int32_t caretIndex = 0;              // the character behind it
    std::unique_ptr<EntityImage> caretImage;  // null without the focus
};
