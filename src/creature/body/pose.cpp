#include "creature/body/pose.h"

#include <algorithm>

#include "creature/body/body_part.h"
#include "foundation/numbers.h"
#include "foundation/strings.h"

namespace {

constexpr char keep = 'X';

std::string_view CharactersFor(std::size_t place) {
    switch (place) {
        case PosePlace::direction:
            return "?!X0123";
        case PosePlace::head:
            return "?X012345";
        default:
            return "X0123";
    }
}

}  // namespace

char KeepPoseCharacter(std::size_t place, char character) {
    return CharactersFor(place).find(character) == std::string_view::npos ? keep : character;
}

void RepairPose(PoseString& pose, bool shown) {
    for (std::size_t i = 0; i < poseLength; ++i) {
        pose[i] = KeepPoseCharacter(i, pose[i]);
        if (shown && !IsDigit(pose[i])) pose[i] = firstPose[i];
    }
    pose[poseLength] = '\0';
}

bool IsAnimation(std::string_view text) {
    for (std::size_t at = 0; at < text.size(); at += 3) {
        if (text[at] == 'R') return at + 1 == text.size();
        const std::string_view number = text.substr(at, 3);
        if (number.size() < 3 || !std::all_of(number.begin(), number.end(), IsDigit) ||
            number > "255") {
            return false;
        }
    }
    return true;
}

std::size_t PoseNumberAt(const AnimationString& text, std::size_t place) {
    const auto digit = [&](std::size_t i) {
        return static_cast<std::size_t>(text[place + i] - '0');
    };
    return 100 * digit(0) + 10 * digit(1) + digit(2);
}

void AppendPoseNumber(AnimationString& text, std::size_t& length, std::int32_t pose) {
    for (const std::int32_t unit : {100, 10, 1})
        text.at(length++) = static_cast<char>('0' + pose / unit % 10);
}

TurnStep FindTurnStep(std::int32_t facing, char head, char wantedDirection) {
    // By what it faces now, and by the head: a direction and a head for each wanted direction.
    static constexpr std::string_view steps[6] = {"25242124", "05142114",   // east
                                                  "35343431", "05141431",   // west
                                                  "05142131", "05142131"};  // north and south
    const std::size_t row = facing == Facing::east ? 0 : facing == Facing::west ? 2 : 4;
    auto column = static_cast<std::size_t>(wantedDirection - '0');
    if (head == '4' && facing == Facing::north) column = Facing::east;
    const std::string_view step = steps[row + (head >= '4')].substr(2 * column, 2);
    return {step[0], step[1]};
}

char FindHeadAngle(std::int32_t aside, float below) {
    static constexpr std::string_view angles[10] = {"3333", "3332", "3322", "3222", "2222",
                                                    "1222", "0122", "0112", "0011", "0011"};
    const std::int32_t row = std::clamp(ToInt32(RoundEven(below * 0.125f + 5)), 0, 9);
    return angles[row][static_cast<std::size_t>(std::clamp(aside / 32, 0, 3))];
}
