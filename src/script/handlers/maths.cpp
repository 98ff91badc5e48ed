#include <algorithm>
#include <cmath>

#include "foundation/numbers.h"
#include "foundation/strings.h"
#include "script/handlers/agent_access.h"
#include "script/handlers/handlers.h"

namespace {

// A little less than the full circle: scripts have always been given these results.
constexpr double circle = 6.283185307;

double FetchRadians(VEXOMachine& machine) {
    return machine.FetchFloat() * circle / 360;
}

float ToDegrees(double radians) {
    return static_cast<float>(radians * 360 / circle);
}

float FetchSquaredDistance(VEXOMachine& machine) {
    const Vector2 from = FetchPoint(machine);
    const Vector2 to = FetchPoint(machine);
    return (from - to).SquaredLength();
}

}  // namespace

HELP(GeneralHandlers, FloatRV_SIN) = "Returns sine of theta. Theta should be in degrees.";
float GeneralHandlers::FloatRV_SIN(VEXOMachine& machine) {
    return static_cast<float>(std::sin(FetchRadians(machine)));
}

HELP(GeneralHandlers, FloatRV_COS_) = "Returns cosine of theta.  Theta should be in degrees.";
float GeneralHandlers::FloatRV_COS_(VEXOMachine& machine) {
    return static_cast<float>(std::cos(FetchRadians(machine)));
}

HELP(GeneralHandlers, FloatRV_TAN) =
    "Returns tangent of theta.  Theta should be in degrees.  Near 90 and 270 degrees the result is "
    "very large.";
float GeneralHandlers::FloatRV_TAN(VEXOMachine& machine) {
    return static_cast<float>(std::tan(FetchRadians(machine)));
}

HELP(GeneralHandlers, FloatRV_ASIN) =
    "Returns arcsine of x in degrees, from -90 to 90.  x should lie between -1 and 1.";
float GeneralHandlers::FloatRV_ASIN(VEXOMachine& machine) {
    return ToDegrees(std::asin(double{machine.FetchFloat()}));
}

HELP(GeneralHandlers, FloatRV_ACOS) =
    "Returns arccosine of x in degrees, from 0 to 180.  x should lie between -1 and 1.";
float GeneralHandlers::FloatRV_ACOS(VEXOMachine& machine) {
    return ToDegrees(std::acos(double{machine.FetchFloat()}));
}

HELP(GeneralHandlers, FloatRV_ATAN) = "Returns arctangent of x in degrees, from -90 to 90.";
float GeneralHandlers::FloatRV_ATAN(VEXOMachine& machine) {
    return ToDegrees(std::atan(double{machine.FetchFloat()}));
}

HELP(GeneralHandlers,
     FloatRV_SQRT) = "Returns the square root of value.  A negative value is an error.";
float GeneralHandlers::FloatRV_SQRT(VEXOMachine& machine) {
    const float value = machine.FetchFloat();
    if (value < 0) VEXOMachine::ThrowRunError(RunError::NoSquareRoot);
    return std::sqrt(value);
}

HELP(GeneralHandlers, FloatRV_DIST) =
    "Returns the distance between the points (x1, y1) and (x2, y2).  When you only compare "
    "distances, @#DSQP@ does with less work.";
float GeneralHandlers::FloatRV_DIST(VEXOMachine& machine) {
    return std::sqrt(FetchSquaredDistance(machine));
}

HELP(GeneralHandlers, FloatRV_DSQP) =
    "Returns the square of the distance between the points (x1, y1) and (x2, y2).  See also "
    "@#DIST@.";
float GeneralHandlers::FloatRV_DSQP(VEXOMachine& machine) {
    return FetchSquaredDistance(machine);
}

HELP(GeneralHandlers, FloatRV_ITOF) =
    "Converts an integer into a floating point number, for example to divide by it without losing "
    "the fraction.";
float GeneralHandlers::FloatRV_ITOF(VEXOMachine& machine) {
    return machine.FetchFloat();
}

HELP(GeneralHandlers, IntegerRV_FTOI) =
    "Converts a floating point number to the nearest integer.  Halves go to the even one: 2.5 "
    "gives 2, and 3.5 gives 4.";
std::int32_t GeneralHandlers::IntegerRV_FTOI(VEXOMachine& machine) {
    return machine.FetchInteger();
}

HELP(GeneralHandlers, FloatRV_STOF) =
    "Converts a string in decimal to a floating point number.  Characters in the string after an "
    "initial number are quietly ignored.  If there is no obvious number then zero is returned.";
float GeneralHandlers::FloatRV_STOF(VEXOMachine& machine) {
    return ToFloat(machine.FetchString());
}

HELP(GeneralHandlers, IntegerRV_STOI) =
    "Converts a string in decimal to an integer.  Characters in the string after an initial "
    "number are quietly ignored.  If there is no obvious number then zero is returned.";
std::int32_t GeneralHandlers::IntegerRV_STOI(VEXOMachine& machine) {
    return ToInt32(machine.FetchString());
}

HELP(GeneralHandlers, StringRV_LOWA) =
    "Converts the letters A to Z of a string to lower case.  Letters with accents stay as they "
    "are.";
void GeneralHandlers::StringRV_LOWA(VEXOMachine& machine, std::string& result) {
    machine.FetchString(result);
    LowerCase(result);
}

HELP(GeneralHandlers, StringRV_UPPA) =
    "Converts the letters a to z of a string to upper case.  Letters with accents stay as they "
    "are.";
void GeneralHandlers::StringRV_UPPA(VEXOMachine& machine, std::string& result) {
    machine.FetchString(result);
    std::transform(result.begin(), result.end(), result.begin(), ToUpperCase);
}

HELP(GeneralHandlers, IntegerRV_SINS) =
    "Returns the position of the string search within the string main, looking from "
    "index_to_search_from on, or -1 when it isn't there.  Capitals count.  String indices begin at "
    "1.";
std::int32_t GeneralHandlers::IntegerRV_SINS(VEXOMachine& machine) {
    const std::string text = machine.FetchString();
    const std::int32_t start = machine.FetchInteger();
    const std::string sought = machine.FetchString();
    if (start < 1 || sought.size() > text.size() ||
        static_cast<std::size_t>(start) - 1 > text.size() - sought.size()) {
        return -1;
    }
    const std::size_t found = text.find(sought, static_cast<std::size_t>(start) - 1);
    return found == std::string::npos ? -1 : static_cast<std::int32_t>(found) + 1;
}
