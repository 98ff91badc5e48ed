#pragma once

#include <exception>
#include <string>
#include <string_view>

#include "foundation/catalogue.h"
#include "foundation/checked_format.h"

// Shows an error that the engine can't handle by itself, and lets the player carry on, quit or end
// the process at once. Returns for the first two. When nobody can answer, the text goes to the log
// and to standard error, and the engine carries on.
void ShowErrorMessage(const std::string& message, const std::string& context);

// While one of these exists, errors are gathered in it and not shown: somebody has asked for
// something from outside the game, and gets them with the answer.
class GatheredErrors {
public:
    // For what would otherwise show a dialog. False when nobody gathers errors.
    static bool Add(const std::string& message);

    GatheredErrors();
    ~GatheredErrors();
    GatheredErrors(const GatheredErrors&) = delete;
    GatheredErrors& operator=(const GatheredErrors&) = delete;

    std::string text;

private:
    GatheredErrors* const outer;
};

// Error texts from the catalogue, filled with arguments, under the name of the place that reports
// them. All of these throw Catalogue::Err when the text isn't there.
class ErrorMessageHandler {
public:
    template <class... Arguments>
    static void Show(std::string_view tag, int index, const std::string& context,
                     const Arguments&... arguments) {
        ShowErrorMessage(FormatText(Catalogue::Instance().Get(tag, index), arguments...), context);
    }

    template <class... Arguments>
    static std::string Format(std::string_view tag, int index, const std::string& context,
                              const Arguments&... arguments) {
        return context + "\n\n" + FormatText(Catalogue::Instance().Get(tag, index), arguments...);
    }

    template <class... Arguments>
    [[noreturn]] static void Throw(std::string_view tag, int index, const std::string& context,
                                   const Arguments&... arguments) {
        throw BasicException(Format(tag, index, context, arguments...));
    }

    // Text that isn't in the catalogue. Without arguments it is shown as it stands.
    template <class... Arguments>
    static void NonLocalisable(const std::string& text, const std::string& context,
                               const Arguments&... arguments) {
        if constexpr (sizeof...(Arguments) == 0) {
            ShowErrorMessage(text, context);
        } else {
            ShowErrorMessage(FormatText(text, arguments...), context);
        }
    }

    static void ShowException(const std::exception& exception, const std::string& context) {
        ShowErrorMessage(exception.what(), context);
    }
};
