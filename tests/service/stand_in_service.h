#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <list>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

// An online service for tests and for trying things out: it listens on this machine alone, and
// misbehaves when asked to. It shares no code with the client, so that both must keep to the
// protocol.
//
// A file is kept until its receiver has answered the ping that was sent behind it. If he only
// answers the next one, he can't take it: then those of other senders come first, and this one
// comes again later. Files for a number that nobody has are refused. With a folder, the users and
// their files outlast the service.
class StandInService {
public:
    explicit StandInService(int port = 0, std::string folder = {});  // 0: any free port
    ~StandInService();

    int GetPort() const { return port; }
    void DropLines();
    void Ping();
    // Sends bytes as they are to all who are logged in.
    void SendRaw(const std::string& bytes);

    std::vector<std::string> GetHistories();
    int CountPingAnswers() const { return pingAnswers; }
    int CountLogins() const { return logins; }
    int CountUnanswered() const { return unanswered; }  // questions, while it was mute

    std::atomic<int> refusal = -1;       // of logins: the reason to give
    std::atomic<bool> stalled = false;   // takes everything, answers nothing
    std::atomic<bool> mute = false;      // passes messages on, but answers no question
    std::atomic<bool> inPieces = false;  // sends each packet in two parts, with a pause between
    std::atomic<bool> dropsMessages = false;  // ends the line of whoever sends a message
    std::atomic<int> silence = 30000;         // milliseconds without a word, after which it pings

private:
    using Clock = std::chrono::steady_clock;
    // Each has a thread that reads and one that writes: nobody waits for a user who doesn't read.
    struct Line {
        int descriptor;
        std::int32_t user = 0;
        std::int32_t file = 0;  // that he was sent, and hasn't answered for
        std::map<std::int32_t, Clock::time_point> refusals;  // of senders, and how long they count
        std::set<std::int32_t> watched;
        std::string waiting;  // to be sent
        std::condition_variable wake;
        bool ended = false;
        std::thread reader;
        std::thread writer;
    };
    struct Account {
        std::string name;
        std::string passwordHash;                  // empty: the next login sets it
        std::map<std::int32_t, std::string> held;  // files that haven't arrived, by their number
    };

    void Accept();
    void ForgetEndedLines();
    void Serve(Line& line);
    void Write(Line& line);
    bool LogIn(Line& line);
    bool Answer(Line& line, const std::string& header);
    void Relay(const Line& line, std::int32_t destination, std::string body);
    void Store(const std::string& path, const std::string& content) const;
    void StoreUsers() const;
    void Restore();
    void Hold(std::int32_t user, const std::string& packet);
    void Deliver(Line& line);
    void PutOff(Line& line);
    void Release(Line& line, std::int32_t number);
    std::string PathOf(std::int32_t user, std::int32_t number) const;
    void TellWatchers(std::int32_t user, bool online);
    void Ping(Line& line, std::int32_t number);
    void Send(Line& line, const std::string& packet);
    Line* Find(std::int32_t user);
    bool IsKnown(std::int32_t user) const { return accounts.contains(user); }
    std::string Describe(std::int32_t user) const;

    int listener;
    int port = 0;
    const std::string folder;
    std::atomic<bool> stopping = false;
    std::atomic<int> pingAnswers = 0;
    std::atomic<int> logins = 0;
    std::atomic<int> unanswered = 0;
    std::mutex lock;  // for all below
    std::list<Line> lines;
    std::map<std::int32_t, Account> accounts;  // by their number, from 1 on without a gap
    std::int32_t lastFile = 0;
    std::vector<std::string> histories;
    std::thread accepter;
};
