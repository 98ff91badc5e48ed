#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// How a creature stands, as a text of 15 characters: the direction that it faces, the angles of
// its head and body, then those of the legs (thigh, shin, foot; left before right), of the arms
// (upper, lower) and of the tail (root, tip). A digit is an angle, "X" leaves it as it is. The
// direction and the head may be "?", towards what the creature attends to, and the direction "!",
// away from it. A zero ends the text.
using PoseString = std::array<char, 16>;
inline constexpr std::size_t poseLength = 15;

// Poses one after the other, each as three digits. "R" goes back to the first, and a zero ends it.
using AnimationString = std::array<char, 92>;

namespace PosePlace {
enum : std::size_t { direction, head, body, firstLimb };
}

inline constexpr std::string_view firstPose = "112212212011200";
inline constexpr std::string_view firstGait = "013014015016R";

// The text in its array, zeros behind it.
template <class Array>
Array MakeString(std::string_view text) {
    Array result{};
    text.copy(result.data(), result.size() - 1);
    return result;
}
// What an array from a stranger's creature holds before its first zero. The last byte is one.
template <std::size_t size>
std::string_view ViewString(const std::array<char, size>& text) {
    const std::string_view whole(text.data(), size - 1);
    return whole.substr(0, whole.find('\0'));
}

// What a gene may write at a place: the character itself, or "X" for one that means nothing there.
char KeepPoseCharacter(std::size_t place, char character);
// The same for a whole pose that was stored. One that is shown holds digits only.
void RepairPose(PoseString& pose, bool shown);

// Whether poses and jumps follow each other as they should.
bool IsAnimation(std::string_view text);
// The pose whose three digits stand there.
std::size_t PoseNumberAt(const AnimationString& text, std::size_t place);
void AppendPoseNumber(AnimationString& text, std::size_t& length, std::int32_t pose);

// A creature turns by way of facing us. What it faces next, and how the head is held meanwhile.
struct TurnStep {
    char direction;
    char head;
};
TurnStep FindTurnStep(std::int32_t facing, char head, char wantedDirection);
// The angle at which the head looks at something that far to the side and that far below.
char FindHeadAngle(std::int32_t aside, float below);
