#include "app/app.h"
#include "foundation/crash_handler.h"

int main(int argc, char** argv) {
    if (CrashHandler::ShowCrashDialog(App::product, argc, argv)) return 0;
    CrashHandler::Install(App::product, App::GetVersionText().c_str());
    return 0;
}
