#include "app/app.h"

std::string App::GetEditionVersion() {
    return "7.16";
}

std::string App::GetVersionText() {
    return "2.296 (QV " + GetEditionVersion() + ")";
}
