#include <algorithm>
#include <cstdio>
#include <iostream>
#include <iterator>
#include <optional>
#include <string>
#include <vector>

#include "platform/process.h"
#include "platform/request_block.h"
#include "platform/system_text.h"

namespace {

constexpr char help[] =
    "vexo: lets a running game run scripts\n"
    "\n"
    "  vexo SCRIPT             runs the script and prints what it writes\n"
    "  vexo                    the same with the script on standard input\n"
    "  vexo scrp F G S E       installs the script on standard input for event E of the agents\n"
    "                          of family F, genus G and species S\n"
    "  -g NAME                 (first) picks the game by its name. Without it, the game of this\n"
    "                          folder answers, or the only one that runs\n"
    "\n"
    "  vexo help               lists all commands; vexo 'mann \"new: simp\"' explains one, and\n"
    "                          vexo 'apro \"sound\"' finds those that have to do with a word\n"
    "  vexo 'dbg: html 1'      writes the reference page; redirect it into a file\n"
    "  vexo 'ject \"x.vxs\" 7'  runs a script file of the game's Bootstrap folder again:\n"
    "                          a saved world doesn't by itself\n"
    "\n"
    "An error goes to standard error, with exit code 1. The game's folder has its log,\n"
    "vivarions_engine_logfile.txt, and after a crash a report, engine_crash.txt.\n";

struct Failure {
    std::string text;
};

std::string ReadStandardInput() {
    return DecodeText(std::string(std::istreambuf_iterator<char>(std::cin), {}));
}

bool IsNumber(const std::string& word) {
    return !word.empty() && word.find_first_not_of("0123456789") == std::string::npos;
}

std::string RequestFrom(const std::vector<std::string>& words) {
    if (words.empty()) return "execute\n" + ReadStandardInput();
    if (words[0] == "scrp") {
        if (words.size() != 5 || !std::all_of(words.begin() + 1, words.end(), IsNumber)) {
            throw Failure{"vexo scrp needs four numbers; see vexo --help"};
        }
        std::string request = words[0];
        for (std::size_t i = 1; i < words.size(); ++i)
            request += " " + words[i];
        return request + "\n" + ReadStandardInput();
    }
    if (words.size() == 1 && words[0].ends_with(".vxs")) {
        throw Failure{"That is the name of a file. Run its commands with\n  vexo < " + words[0] +
                      "\nor, when it has scripts for events and lies in the Bootstrap folder, "
                      "with\n  vexo 'ject \"" +
                      words[0].substr(words[0].rfind('/') + 1) + "\" 7'"};
    }
    std::string request = "execute\n";
    for (const std::string& word : words)
        request += word + " ";
    return request;
}

// Of several, the one in whose folder this was called. That may lie in the folder of another.
std::string FindRunningGame() {
    const std::vector<std::string> games = SharedMemory::FindOwned("_mem");
    if (games.size() == 1) return games[0];
    if (games.empty()) throw Failure{"No game is running."};
    std::string text = "Several games are running, and none in this folder. Pick one with -g:";
    std::string nearest, folder;
    for (const std::string& game : games) {
        RequestBlock block;
        const std::string around = block.Open(game) ? FolderAround(block.GetHeader().process) : "";
        if (around.size() > folder.size()) {
            nearest = game;
            folder = around;
        }
        text += "\n  " + game;
    }
    if (nearest.empty()) throw Failure{text};
    return nearest;
}

// The result code of the answer.
int Ask(const std::string& game, const std::string& request, std::string& answer) {
    RequestBlock block;
    if (!block.Open(game)) throw Failure{"The game \"" + game + "\" is not running."};
    if (request.size() >= RequestBlock::textSize) throw Failure{"The script is too long."};
    TellAfter(3, "The game hasn't answered yet: it is busy, or shows a dialog.\n");
    std::optional<std::int32_t> result;
    if (block.SendRequest(request)) result = block.WaitForAnswer(answer);
    if (!result) throw Failure{"The game has ended."};
    return *result;
}

// Answers are in Latin-1. What is redirected into a file stays so.
void Print(std::string text, std::FILE* stream) {
    if (!text.empty() && text.back() != '\n') text += '\n';
    if (IsTerminal(stream) && !IsTerminalInLatin1()) text = ToUtf8(text);
    std::fwrite(text.data(), 1, text.size(), stream);
    if (std::fflush(stream) != 0) throw Failure{"The answer can't be written."};
}

}  // namespace

int main(int count, char** arguments) {
    std::vector<std::string> words(arguments + 1, arguments + count);
    if (!words.empty() && (words[0] == "--help" || words[0] == "-h")) {
        std::fputs(help, stdout);
        return 0;
    }
    try {
        std::string game;
        if (!words.empty() && words[0] == "-g") {
            if (words.size() < 2) throw Failure{"-g needs the name of a game"};
            game = words[1];
            words.erase(words.begin(), words.begin() + 2);
        } else {
            game = FindRunningGame();
        }
        std::ranges::transform(words, words.begin(), DecodeText);
        std::string answer;
        const int result = Ask(game, RequestFrom(words), answer);
        Print(answer, result == 0 ? stdout : stderr);
        return result == 0 ? 0 : 1;
    } catch (const Failure& failure) {
        std::fprintf(stderr, "%s\n", failure.text.c_str());
        return 1;
    }
}
