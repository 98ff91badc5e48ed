#include "service/stand_in_service.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sodium.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <new>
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

// False when the line ends first, or when nobody would send as much.
bool Read(int descriptor, std::int32_t size, std::string& bytes) {
    constexpr std::int32_t most = 16 << 20;
    if (size < 0 || size > most) return false;
    bytes.resize(std::size_t(size));
    return size == 0 || recv(descriptor, bytes.data(), bytes.size(), MSG_WAITALL) == ssize_t(size);
}

std::int32_t SenderOf(const std::string& packet) {
    return Word(packet, 12);
}

bool IsName(const std::string& name) {
    return !name.empty() &&
           std::none_of(name.begin(), name.end(), [](char c) { return std::uint8_t(c) < ' '; });
}

std::string Hash(const std::string& password) {
    constexpr int rounds = 5, memory = 7 << 20;  // hard to guess, without holding up the others
    char hash[crypto_pwhash_STRBYTES];
    if (sodium_init() < 0 ||
        crypto_pwhash_str(hash, password.data(), password.size(), rounds, memory) != 0) {
        throw std::bad_alloc();
    }
    return hash;
}

bool Fits(const std::string& password, const std::string& hash) {
    return crypto_pwhash_str_verify(hash.c_str(), password.data(), password.size()) == 0;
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
    for (Line& line : lines)
        line.reader.join();
    ForgetEndedLines();
    close(listener);
}

void StandInService::Accept() {
    while (!stopping) {
        ForgetEndedLines();
        const int descriptor = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
        if (descriptor < 0) continue;
        const std::lock_guard guard(lock);
        Line& line = lines.emplace_back();
        line.descriptor = descriptor;
        line.reader = std::thread([this, &line] { Serve(line); });
        line.writer = std::thread([this, &line] { Write(line); });
    }
}

void StandInService::ForgetEndedLines() {
    std::list<Line> ended;
    {
        const std::lock_guard guard(lock);
        for (auto line = lines.begin(); line != lines.end();) {
            const auto next = std::next(line);
            if (line->ended) ended.splice(ended.end(), lines, line);
            line = next;
        }
    }
    for (Line& line : ended) {
        if (line.reader.joinable()) line.reader.join();
        line.writer.join();
        close(line.descriptor);
    }
}

void StandInService::Serve(Line& line) {
    if (LogIn(line)) {
        std::string header;
        while (Read(line.descriptor, 32, header) && Answer(line, header)) {
        }
    }
    shutdown(line.descriptor, SHUT_RDWR);
    const std::lock_guard guard(lock);
    const std::int32_t user = std::exchange(line.user, 0);
    if (user != 0) TellWatchers(user, false);
    line.ended = true;
    line.wake.notify_one();
}

void StandInService::Write(Line& line) {
    std::unique_lock guard(lock);
    while (!line.ended) {
        const bool isDue = line.wake.wait_for(guard, std::chrono::milliseconds(silence), [&line] {
            return line.ended || !line.waiting.empty();
        });
        if (!isDue && line.user != 0) Ping(line, 0);
        if (line.user != 0) Deliver(line);
        const std::string packets = std::exchange(line.waiting, {});
        guard.unlock();
        const std::size_t first = inPieces ? packets.size() / 2 : 0;
        send(line.descriptor, packets.data(), first, MSG_NOSIGNAL);
        if (inPieces) std::this_thread::sleep_for(std::chrono::milliseconds(20));
        send(line.descriptor, packets.data() + first, packets.size() - first, MSG_NOSIGNAL);
        guard.lock();
    }
}

// Whoever comes with a new name gets an account.
bool StandInService::LogIn(Line& line) {
    std::string request, name, password;
    if (!Read(line.descriptor, 52, request) || Word(request, 0) != 37 ||
        Word(request, 40) != 20240219 || !Read(line.descriptor, Word(request, 44), name) ||
        !Read(line.descriptor, Word(request, 48), password)) {
        return false;
    }
    for (std::string* text : {&name, &password})
        text->resize(std::strlen(text->c_str()));
    ++logins;
    const std::lock_guard guard(lock);
    std::int32_t user = 1;
    while (IsKnown(user) && accounts[user].name != name)
        ++user;
    int reason = refusal;
    if (reason < 0 && !IsName(name)) reason = 3;
    const std::string known = IsKnown(user) ? accounts[user].passwordHash : "";
    if (reason < 0 && !known.empty() && !Fits(password, known)) reason = 3;
    if (reason < 0 && Find(user)) reason = 1;
    if (reason >= 0) {
        std::string reply = Words({10, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
        reply[1] = char(reason);
        if (!stalled) send(line.descriptor, reply.data(), reply.size(), MSG_NOSIGNAL);
        return false;
    }
    if (known.empty()) {
        accounts[user].name = name;
        accounts[user].passwordHash = Hash(password);
        if (!folder.empty()) StoreUsers();
    }
    line.user = user;
    Send(line, Words({10, 1000 + user, 1, user, 0, 0, 0, 0, 0, 0, 0, 5}) + "hello");
    TellWatchers(user, true);
    Deliver(line);
    return true;
}

bool StandInService::Answer(Line& line, const std::string& header) {
    const std::int32_t user = Word(header, 12);
    const std::int32_t transaction = Word(header, 20);
    const std::int32_t type = Word(header, 0);
    // Two types have something between the header and the body.
    const std::int32_t between = type == 9 ? 8 : type == 20 ? 4 : 0;
    std::string extension, body;
    if (!Read(line.descriptor, between, extension) ||
        !Read(line.descriptor, Word(header, 24), body)) {
        return false;
    }
    const std::lock_guard guard(lock);
    if (type == 9) {
        if (!dropsMessages) Relay(line, Word(extension, 0), std::move(body));
        return !dropsMessages;
    }
    if (mute && transaction != 0) {
        ++unanswered;
        return true;
    }
    switch (type) {
        case 15: {
            const std::string record = IsKnown(user) ? Describe(user) : "";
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
            if (user > 0) Release(line, user);
            if (user < 0 && user == -line.file) PutOff(line);
            return true;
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
void StandInService::Relay(const Line& line, std::int32_t destination, std::string body) {
    constexpr std::size_t aboutSender = 24;
    if (body.size() < aboutSender || !IsKnown(destination)) return;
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

// ---- What outlasts the service ------------------------------------------------------------------

std::string StandInService::PathOf(std::int32_t user, std::int32_t number) const {
    return folder + "/" + std::to_string(user) + " " + std::to_string(number);
}

// A file that was cut short was never answered for: its sender still has it.
void StandInService::Store(const std::string& path, const std::string& content) const {
    const std::string unfinished = folder + "/unfinished";
    if ((std::ofstream(unfinished, std::ios::binary) << content).flush())
        std::filesystem::rename(unfinished, path);
}

// One a line, in the order of their numbers: the name, a tab, and what checks the password.
void StandInService::StoreUsers() const {
    std::string list;
    for (const auto& [number, account] : accounts)
        list += account.name + '\t' + account.passwordHash + '\n';
    Store(folder + "/users.txt", list);
}

void StandInService::Restore() {
    std::filesystem::create_directories(folder);
    std::filesystem::remove(folder + "/unfinished");
    std::ifstream users(folder + "/users.txt");
    std::int32_t user = 0;
    for (std::string each; std::getline(users, each);) {
        std::istringstream line(each);
        Account& account = accounts[++user];
        std::getline(line, account.name, '\t');
        std::getline(line, account.passwordHash);
    }
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        std::istringstream name(file.path().filename().string());
        std::int32_t number;
        if (!(name >> user >> number) || !name.eof() || !IsKnown(user)) continue;
        std::ostringstream packet;
        packet << std::ifstream(file.path(), std::ios::binary).rdbuf();
        accounts[user].held[number] = packet.str();
        lastFile = std::max(lastFile, number);
    }
}

void StandInService::Hold(std::int32_t user, const std::string& packet) {
    const std::int32_t number = ++lastFile;
    accounts[user].held[number] = packet;
    if (!folder.empty()) Store(PathOf(user, number), packet);
    if (Line* receiver = Find(user)) Deliver(*receiver);
}

// One at a time, so that little waits for a slow line. The second ping is answered in any case.
void StandInService::Deliver(Line& line) {
    if (line.file != 0) return;
    for (const auto& [number, packet] : accounts[line.user].held) {
        const auto refusal = line.refusals.find(SenderOf(packet));
        if (refusal != line.refusals.end() && Clock::now() < refusal->second) continue;
        line.file = number;
        Send(line, packet);
        Ping(line, number);
        Ping(line, -number);
        return;
    }
}

// What this one didn't take may be too much from one sender. Those of others have their turn.
void StandInService::PutOff(Line& line) {
    const std::string& packet = accounts[line.user].held[std::exchange(line.file, 0)];
    line.refusals[SenderOf(packet)] = Clock::now() + std::chrono::milliseconds(silence);
    Deliver(line);
}

// The answer tells the number of the ping, and so of the file before it.
void StandInService::Release(Line& line, std::int32_t number) {
    if (accounts[line.user].held.erase(number) == 0) return;
    if (!folder.empty()) std::filesystem::remove(PathOf(line.user, number));
    line.file = 0;
    Deliver(line);
}

void StandInService::TellWatchers(std::int32_t user, bool online) {
    const std::string record = Describe(user);
    const std::string packet =
        Words({online ? 13 : 14, 0, 0, user, 0, 0, std::int32_t(record.size()), 0}) + record;
    for (Line& line : lines)
        if (line.user != 0 && line.watched.contains(user)) Send(line, packet);
}

std::string StandInService::Describe(std::int32_t user) const {
    const std::string& name = accounts.at(user).name;
    return Words({0, user, 0, 2, 3, std::int32_t(name.size())}) + "ab" + "cde" + name;
}

StandInService::Line* StandInService::Find(std::int32_t user) {
    for (Line& line : lines)
        if (line.user == user) return &line;
    return nullptr;
}

void StandInService::Ping(Line& line, std::int32_t number) {
    Send(line, Words({30, 0, 0, number, 0, 0, 0, 0, 0, 0, 0}));
}

void StandInService::Send(Line& line, const std::string& packet) {
    constexpr std::size_t mostWaiting = 64 << 20;
    if (stalled) return;
    if (line.waiting.size() + packet.size() > mostWaiting) {
        shutdown(line.descriptor, SHUT_RDWR);
        return;
    }
    line.waiting += packet;
    line.wake.notify_one();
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
    for (Line& line : lines)
        if (line.user != 0) Send(line, bytes);
}

std::vector<std::string> StandInService::GetHistories() {
    const std::lock_guard guard(lock);
    return histories;
}
