#include "service/stand_in_service.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <utility>

namespace {

std::int32_t Word(const std::string& bytes, std::size_t at) {
    std::int32_t word;
    std::memcpy(&word, bytes.data() + at, sizeof word);
    return word;
}

std::string Words(std::initializer_list<std::int32_t> words) {
    return {reinterpret_cast<const char*>(words.begin()), words.size() * 4};
}

// Empty when the line ends first.
std::string Read(int descriptor, std::size_t size) {
    std::string bytes(size, '\0');
    const ssize_t read = size == 0 ? 0 : recv(descriptor, bytes.data(), size, MSG_WAITALL);
    return read == ssize_t(size) ? bytes : "";
}

}  // namespace

StandInService::StandInService(int wantedPort, std::string itsFolder)
    : listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)), folder(std::move(itsFolder)) {
    if (!folder.empty()) Restore();
    const int on = 1;
    setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(std::uint16_t(wantedPort));
    socklen_t size = sizeof address;
    if (bind(listener, reinterpret_cast<sockaddr*>(&address), size) != 0 ||
        listen(listener, 8) != 0 ||
        getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size) != 0) {
        throw std::runtime_error("The service can't listen on its port.");
    }
    port = ntohs(address.sin_port);
    accepter = std::thread(&StandInService::Accept, this);
}

StandInService::~StandInService() {
    stopping = true;
    shutdown(listener, SHUT_RDWR);
    accepter.join();
    DropLines();
    for (Line& line : lines) {
        line.thread.join();
        close(line.descriptor);
    }
    close(listener);
}

void StandInService::Accept() {
    while (!stopping) {
        const int descriptor = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
        if (descriptor < 0) continue;
        const std::lock_guard guard(lock);
        Line& line = lines.emplace_back();
        line.descriptor = descriptor;
        line.thread = std::thread([this, &line] { Serve(line); });
    }
}

void StandInService::Serve(Line& line) {
    if (LogIn(line)) {
        std::string header;
        do {
            header = Read(line.descriptor, 32);
        } while (!header.empty() && Answer(line, header));
    }
    shutdown(line.descriptor, SHUT_RDWR);
    const std::lock_guard guard(lock);
    const std::int32_t user = line.user;
    line.user = 0;
    if (user != 0) TellWatchers(user, false);
}

// Whoever comes with a new name gets an account.
bool StandInService::LogIn(Line& line) {
    const std::string request = Read(line.descriptor, 52);
    if (request.empty() || Word(request, 0) != 37 || Word(request, 40) != 20240219) return false;
    const std::string name = Read(line.descriptor, std::size_t(Word(request, 44))).c_str();
    const std::string password = Read(line.descriptor, std::size_t(Word(request, 48))).c_str();
    ++logins;
    const std::lock_guard guard(lock);
    std::int32_t user = 1;
    while (!accounts[user].name.empty() && accounts[user].name != name)
        ++user;
    Account& account = accounts[user];
    if (account.name.empty()) {
        account.name = name;
        if (!folder.empty()) std::ofstream(folder + "/users.txt", std::ios::app) << name << '\n';
    }
    if (account.password.empty()) account.password = password;
    int reason = refusal;
    if (reason < 0 && account.password != password) reason = 3;
    if (reason < 0 && Find(user)) reason = 1;
    std::string reply = Words({10, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    if (reason >= 0) {
        reply[1] = char(reason);
        Send(line, reply);
        return false;
    }
    line.user = user;
    Send(line, Words({10, 1000 + user, 1, user, 0, 0, 0, 0, 0, 0, 0, 5}) + "hello");
    TellWatchers(user, true);
    for (const auto& [number, packet] : account.held)
        Deliver(line, number);
    return true;
}

bool StandInService::Answer(Line& line, const std::string& header) {
    const std::int32_t user = Word(header, 12);
    const std::int32_t transaction = Word(header, 20);
    const auto length = std::size_t(Word(header, 24));
    if (Word(header, 0) == 9) {
        const std::string rest = Read(line.descriptor, 8 + length);
        if (rest.empty() || dropsMessages) return false;
        const std::lock_guard guard(lock);
        Relay(line, rest);
        return true;
    }
    const std::string body = Read(line.descriptor, length);
    const std::lock_guard guard(lock);
    if (mute && transaction != 0) {
        ++unanswered;
        return true;
    }
    switch (Word(header, 0)) {
        case 15: {
            const std::string record = accounts[user].name.empty() ? "" : Describe(user);
            const auto size = std::int32_t(record.size());
            Send(line, Words({15, 0, 0, user, 0, transaction, size, 0}) + record);
            return true;
        }
        case 16:
            line.watched.insert(user);
            return true;
        case 17:
            line.watched.erase(user);
            return true;
        case 19:
            Send(line, Words({19, 0, 0, user, 0, transaction, 0, Find(user) != nullptr}));
            return true;
        case 20:
            ++pingAnswers;
            Release(line.user, user);
            return Read(line.descriptor, 4).size() == 4;
        case 24: {
            std::int32_t online = 0;
            for (const Line& each : lines)
                online += each.user != 0;
            Send(line, Words({24, 0, 0, 0, 0, transaction, 0, 0, 60000, online, 300, 400}));
            return true;
        }
        case 545:
            Send(line, Words({545, 0, 0, line.user, 0, transaction, 0, 1}));
            return true;
        case 801:
            histories.push_back(body);
            Send(line, Words({801, 0, 0, 0, 0, transaction, 0, 0}));
            return true;
        default:
            return false;
    }
}

// Files wait for a user who is away, messages between scripts don't. Nobody can write in another's
// name.
void StandInService::Relay(Line& line, const std::string& request) {
    const std::int32_t destination = Word(request, 0);
    std::string body = request.substr(8);
    std::memcpy(body.data() + 8, &line.user, 4);
    std::memset(body.data() + 4, 0, 2);
    const std::string packet =
        Words({9, 0, 0, line.user, 0, 0, std::int32_t(body.size()), 0}) + body;
    const bool isFile = body.size() >= 36 && Word(body, 28) == 0;
    if (isFile) {
        Hold(destination, packet);
    } else if (Line* receiver = Find(destination)) {
        Send(*receiver, packet);
    }
}

// ---- Files that wait for their receiver ---------------------------------------------------------

std::string StandInService::PathOf(std::int32_t user, std::int32_t number) const {
    return folder + "/" + std::to_string(user) + " " + std::to_string(number);
}

// One that was cut short was never answered for: its sender still has it.
void StandInService::Restore() {
    std::filesystem::create_directories(folder);
    std::ifstream users(folder + "/users.txt");
    std::int32_t user = 0;
    for (std::string name; std::getline(users, name);)
        accounts[++user].name = name;
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        std::istringstream name(file.path().filename().string());
        std::int32_t number;
        if (!(name >> user >> number) || !name.eof()) continue;
        std::ostringstream packet;
        packet << std::ifstream(file.path(), std::ios::binary).rdbuf();
        accounts[user].held[number] = packet.str();
        lastFile = std::max(lastFile, number);
    }
}

void StandInService::Hold(std::int32_t user, const std::string& packet) {
    const std::int32_t number = ++lastFile;
    accounts[user].held[number] = packet;
    if (!folder.empty()) {
        const std::string path = PathOf(user, number);
        std::ofstream(path + ".new", std::ios::binary) << packet;
        std::filesystem::rename(path + ".new", path);
    }
    if (const Line* receiver = Find(user)) Deliver(*receiver, number);
}

void StandInService::Deliver(const Line& line, std::int32_t number) {
    Send(line, accounts[line.user].held[number]);
    Send(line, Words({30, 0, 0, number, 0, 0, 0, 0, 0, 0, 0}));
}

// The answer tells the number of the ping, and so of the file before it.
void StandInService::Release(std::int32_t user, std::int32_t number) {
    if (accounts[user].held.erase(number) != 0 && !folder.empty())
        std::filesystem::remove(PathOf(user, number));
}

void StandInService::TellWatchers(std::int32_t user, bool online) {
    const std::string record = Describe(user);
    const std::string packet =
        Words({online ? 13 : 14, 0, 0, user, 0, 0, std::int32_t(record.size()), 0}) + record;
    for (const Line& line : lines)
        if (line.user != 0 && line.watched.contains(user)) Send(line, packet);
}

std::string StandInService::Describe(std::int32_t user) {
    const std::string& name = accounts[user].name;
    return Words({0, user, 0, 2, 3, std::int32_t(name.size())}) + "ab" + "cde" + name;
}

StandInService::Line* StandInService::Find(std::int32_t user) {
    for (Line& line : lines)
        if (line.user == user) return &line;
    return nullptr;
}

void StandInService::Send(const Line& line, const std::string& packet) {
    if (stalled) return;
    const std::size_t first = inPieces ? packet.size() / 2 : 0;
    send(line.descriptor, packet.data(), first, MSG_NOSIGNAL);
    if (inPieces) std::this_thread::sleep_for(std::chrono::milliseconds(20));
    send(line.descriptor, packet.data() + first, packet.size() - first, MSG_NOSIGNAL);
}

void StandInService::DropLines() {
    const std::lock_guard guard(lock);
    for (const Line& line : lines)
        shutdown(line.descriptor, SHUT_RDWR);
}

void StandInService::Ping() {
    SendRaw(Words({30, 0, 0, -7, 8, 0, 3, 5, 0, 0, 0}) + "abc");
}

void StandInService::SendRaw(const std::string& bytes) {
    const std::lock_guard guard(lock);
    for (const Line& line : lines)
        if (line.user != 0) Send(line, bytes);
}

std::vector<std::string> StandInService::GetHistories() {
    const std::lock_guard guard(lock);
    return histories;
}
