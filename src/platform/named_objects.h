#pragma once

#include <cstddef>
#include <string>
#include <vector>

// Objects by which programs of one user on this machine find each other. Their names are part of
// what tools rely on. The system keeps them after a crash, so their owner holds a lock on the
// memory: without that lock they are left-overs.

// Memory that several programs share, or just a name that only one program can have at a time.
class SharedMemory {
public:
    SharedMemory() = default;
    ~SharedMemory() { Close(); }
    SharedMemory(const SharedMemory&) = delete;
    SharedMemory& operator=(const SharedMemory&) = delete;

    // Makes it, filled with zeros. False when a living program or another user has it, or there is
    // no room. It goes with its owner.
    bool Create(const std::string& name, std::size_t size);
    // After a failed Create: whether a living program of this user has it.
    bool IsTaken() const { return taken; }
    // Uses what another program has made. False when that program has ended, or isn't the user's.
    bool Open(const std::string& name, std::size_t size);
    bool OwnerLives() const;
    // Keeps other users of this memory out until it is closed, also when this program is killed.
    void LockAmongUsers();
    void Close();

    char* GetData() const { return data; }
    static bool Exists(const std::string& name);
    // The names that end in a suffix, without it, of all that living programs have.
    static std::vector<std::string> FindOwned(const std::string& suffix);

private:
    bool Own();
    bool Map();

    std::string name;
    char* data = nullptr;
    std::size_t size = 0;
    int descriptor = -1;
    bool owned = false;
    bool taken = false;
};

// A signal that one program sends another. It stays until it is taken, and is taken once however
// often it was sent.
class NamedSignal {
public:
    NamedSignal() = default;
    ~NamedSignal() { Close(); }
    NamedSignal(const NamedSignal&) = delete;
    NamedSignal& operator=(const NamedSignal&) = delete;

    // The owner of the shared memory makes it, and may remove what is left over from before.
    bool Create(const std::string& name, bool sent);
    bool Open(const std::string& name);
    void Close();

    void Send();
    // False when none came in time. A negative time means for ever.
    bool Take(int milliseconds);

private:
    std::string name;
    void* semaphore = nullptr;
    bool owned = false;
};

unsigned ProcessNumber();
unsigned UserNumber();
