#include "support/running_game.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>

#include "platform/named_objects.h"
#include "platform/request_block.h"
#include "platform/system_text.h"
#include "support/await.h"
#include "support/places.h"

namespace {

int WaitFor(int process) {
    int status = 0;
    waitpid(process, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
}

}  // namespace

RunningGame::RunningGame() : program(EngineProgram()) {
    static int number = 0;
    name = "Test game " + std::to_string(ProcessNumber()) + " " + std::to_string(++number);
    Write("machine.cfg", "\"Game Name\" \"" + name + "\"\n\"Main Directory\" .\n");
    Write("user.cfg", "FullScreen 0\nRenderer sdl\nDisableSound 1\nFlightRecorderMask 127\n");
    std::filesystem::copy(SourceFolder() + "/content/starter/Catalogue", Path("Catalogue"),
                          std::filesystem::copy_options::recursive);
    // The texts name this picture.
    std::filesystem::create_directories(Path("Images"));
    std::filesystem::copy(SourceFolder() + "/content/starter/Images/progress.s32",
                          Path("Images/progress.s32"));
}

RunningGame::~RunningGame() {
    if (process) End(SIGKILL);
    // What a killed game leaves in the machine's memory goes with its next owner.
    SharedMemory().Create(name + "_unique", 0);
    RequestBlock().Open(name);
}

int RunningGame::Launch(const std::vector<std::string>& words, const std::string& input,
                        const std::string& output) const {
    home.Write("input.txt", input);
    const int child = fork();
    if (child != 0) return child;
    setenv("HOME", home.Path().c_str(), 1);
    setenv("XDG_CONFIG_HOME", home.Path("settings").c_str(), 1);
    setenv("XDG_DATA_HOME", home.Path("data").c_str(), 1);
    setenv("K7Q_CONSOLE", "1", 1);
    setenv("K7Q_DIALOGS", "0", 1);
    setenv("SDL_VIDEO_DRIVER", videoDriver.c_str(), 1);
    setenv("SDL_AUDIO_DRIVER", "dummy", 1);
    const int in = open(home.Path("input.txt").c_str(), O_RDONLY);
    const int out = open(home.Path(output).c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    dup2(in, 0);
    dup2(out, 1);
    dup2(out, 2);
    std::vector<char*> arguments;
    for (const std::string& word : words)
        arguments.push_back(const_cast<char*>(word.c_str()));
    arguments.push_back(nullptr);
    prepareProcess();
    if (chdir(Path().c_str()) == 0) execv(arguments[0], arguments.data());
    _exit(127);
}

void RunningGame::Start() {
    process = Launch({program}, "", "output.txt");
    // It holds what a killed one has left for a moment, to remove it.
    int looks = 0;
    bool serves = false;
    const auto isDecided = [&] {
        looks = std::ranges::count(SharedMemory::FindOwned("_mem"), name) > 0 ? looks + 1 : 0;
        serves = looks > 1;
        return serves || waitpid(process, nullptr, WNOHANG) != 0;
    };
    EXPECT_TRUE(Await(isDecided) && serves) << "The game doesn't serve requests:\n" << GetOutput();
}

int RunningGame::RunToEnd(const std::vector<std::string>& arguments) {
    std::vector<std::string> words = {program};
    words.insert(words.end(), arguments.begin(), arguments.end());
    return WaitFor(Launch(words, "", "output.txt"));
}

int RunningGame::End(int signal) {
    if (signal != 0) kill(process, signal);
    return WaitFor(std::exchange(process, 0));
}

std::string RunningGame::CallVexo(const std::vector<std::string>& words, const std::string& input) {
    std::vector<std::string> all = {VexoProgram(), "-g", name};
    all.insert(all.end(), words.begin(), words.end());
    const int code = WaitFor(Launch(all, input, "answer.txt"));
    const std::string answer = home.Read("answer.txt");
    return code == 0 ? answer : answer + ":" + std::to_string(code);
}

std::string RunningGame::Ask(const std::string& script) const {
    RequestBlock block;
    std::string answer;
    const bool isSent = block.Open(name) && block.SendRequest("execute\n" + DecodeText(script));
    const bool isDone = isSent && block.WaitForAnswer(answer) == 0;
    if (!answer.empty() && !answer.ends_with('\n')) answer += '\n';
    return isDone ? answer : answer + ":1";
}
