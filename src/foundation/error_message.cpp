#include "foundation/error_message.h"

#include <cstdlib>
#include <utility>

#include "foundation/app_requests.h"
#include "foundation/log.h"
#include "platform/dialogs.h"

namespace {

GatheredErrors* gathering = nullptr;

}  // namespace

GatheredErrors::GatheredErrors() : outer(std::exchange(gathering, this)) {}

GatheredErrors::~GatheredErrors() {
    gathering = outer;
}

bool GatheredErrors::Add(const std::string& message) {
    if (!gathering) return false;
    gathering->text += message;
    if (!message.ends_with('\n')) gathering->text += '\n';
    return true;
}

void ShowErrorMessage(const std::string& message, const std::string& context) {
    enum Answer { Continue, Quit, Abort };

    std::string text = message;
    if (text.empty() || text.back() != '\n') text += '\n';
    text += "\n" + ErrorReport::Header();
    FlightRecorder::Log(FlightRecorder::Fatal, "Error dialog (%s): %s", context.c_str(),
                        message.c_str());
    FlightRecorder::Log(FlightRecorder::Fatal, "Error in: %s", context.c_str());
    FlightRecorder::Log(FlightRecorder::Fatal, "%s", text.c_str());

    if (GatheredErrors::Add(message)) return;

    Dialog dialog;
    dialog.title = context;
    dialog.text = text;
    dialog.buttons = {"Continue", "Quit", "Brutal Abort"};
    dialog.defaultButton = Continue;
    dialog.answerUnseen = Continue;
    const int answer = ShowDialog(dialog);
    FlightRecorder::Log(FlightRecorder::Fatal, "Action: %s",
                        dialog.buttons[static_cast<std::size_t>(answer)].c_str());
    if (answer == Abort) {
        FlightRecorder::Log(FlightRecorder::Shutdown, "Erkity, BRUTAL ABORT!!!!!!!");
        std::_Exit(255);
    }
    if (answer == Quit) {
        FlightRecorder::Log(FlightRecorder::Shutdown,
                            "Quit button for the ShowErrorMessage() clicked... Signalling "
                            "Termination...\n");
        appRequests.quit = true;
    }
}
