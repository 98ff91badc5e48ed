#include "platform/named_objects.h"

#include <errno.h>
#include <fcntl.h>
#include <semaphore.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "platform/system_text.h"

namespace {

std::string SystemName(const std::string& engineName) {
    const std::string name = ToUtf8(engineName);
    // The system takes no longer ones. What the name is for stands at its end.
    constexpr std::size_t longest = 200;
    std::string result = "/" + name.substr(name.size() - std::min(name.size(), longest));
    std::replace(result.begin() + 1, result.end(), '/', '_');
    return result;
}

bool IsOwn(int descriptor, struct stat& status) {
    return fstat(descriptor, &status) == 0 && status.st_uid == geteuid();
}

}  // namespace

// Makes the file anew: who still has the one of a program that was killed must see that it has
// ended. Other programs lock a left-over file for a moment, to see whether it is one.
bool SharedMemory::Own() {
    taken = false;
    for (int tries = 0; tries < 50; ++tries) {
        descriptor = shm_open(name.c_str(), O_RDWR | O_CREAT, 0600);
        struct stat status;
        if (descriptor < 0 || !IsOwn(descriptor, status)) return false;
        owned = flock(descriptor, LOCK_EX | LOCK_NB) == 0;
        // Its last owner may have removed it since it was opened.
        if (owned && fstat(descriptor, &status) == 0 && status.st_nlink > 0) {
            if (status.st_size == 0) return true;
            shm_unlink(name.c_str());
        }
        owned = false;
        close(descriptor);
        descriptor = -1;
        usleep(2000);
    }
    taken = true;
    return false;
}

bool SharedMemory::Create(const std::string& newName, std::size_t newSize) {
    Close();
    name = SystemName(newName);
    size = newSize;
    if (Own()) {
        if (size == 0) return true;
        // The room is set aside now: a full memory would otherwise kill the program that writes.
        if (posix_fallocate(descriptor, 0, off_t(size)) == 0 && Map()) return true;
    }
    Close();
    return false;
}

bool SharedMemory::Map() {
    void* memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, 0);
    if (memory == MAP_FAILED) return false;
    data = static_cast<char*>(memory);
    return true;
}

bool SharedMemory::Open(const std::string& newName, std::size_t newSize) {
    Close();
    name = SystemName(newName);
    size = newSize;
    descriptor = shm_open(name.c_str(), O_RDWR, 0);
    struct stat status;
    if (descriptor >= 0 && IsOwn(descriptor, status) && std::size_t(status.st_size) >= size &&
        OwnerLives() && Map()) {
        return true;
    }
    Close();
    return false;
}

bool SharedMemory::OwnerLives() const {
    if (flock(descriptor, LOCK_SH | LOCK_NB) != 0) return true;
    flock(descriptor, LOCK_UN);
    return false;
}

void SharedMemory::LockAmongUsers() {
    struct flock lock {};
    lock.l_type = F_WRLCK;
    lock.l_whence = SEEK_SET;
    while (fcntl(descriptor, F_OFD_SETLKW, &lock) != 0 && errno == EINTR) {
    }
}

void SharedMemory::Close() {
    if (data) munmap(data, size);
    data = nullptr;
    if (owned) shm_unlink(name.c_str());
    owned = false;
    if (descriptor >= 0) close(descriptor);
    descriptor = -1;
}

bool SharedMemory::Exists(const std::string& name) {
    const int descriptor = shm_open(SystemName(name).c_str(), O_RDONLY, 0);
    if (descriptor >= 0) close(descriptor);
    return descriptor >= 0;
}

std::vector<std::string> SharedMemory::FindOwned(const std::string& suffix) {
    std::vector<std::string> found;
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator("/dev/shm", error)) {
        const std::string name = entry.path().filename().string();
        if (name.size() <= suffix.size() || !name.ends_with(suffix)) continue;
        SharedMemory memory;
        if (memory.Open(name, 1)) found.push_back(name.substr(0, name.size() - suffix.size()));
    }
    std::sort(found.begin(), found.end());
    return found;
}

bool NamedSignal::Create(const std::string& newName, bool sent) {
    Close();
    name = SystemName(newName);
    sem_unlink(name.c_str());
    sem_t* made = sem_open(name.c_str(), O_CREAT | O_EXCL, 0600, sent ? 1 : 0);
    if (made == SEM_FAILED) return false;
    semaphore = made;
    owned = true;
    return true;
}

bool NamedSignal::Open(const std::string& newName) {
    Close();
    name = SystemName(newName);
    sem_t* found = sem_open(name.c_str(), 0);
    if (found == SEM_FAILED) return false;
    semaphore = found;
    return true;
}

void NamedSignal::Close() {
    if (semaphore) sem_close(static_cast<sem_t*>(semaphore));
    semaphore = nullptr;
    if (owned) sem_unlink(name.c_str());
    owned = false;
}

void NamedSignal::Send() {
    sem_post(static_cast<sem_t*>(semaphore));
}

bool NamedSignal::Take(int milliseconds) {
    sem_t* const s = static_cast<sem_t*>(semaphore);
    timespec end;
    clock_gettime(CLOCK_REALTIME, &end);
    end.tv_sec += milliseconds / 1000;
    end.tv_nsec += milliseconds % 1000 * 1000000L;
    if (end.tv_nsec >= 1000000000L) {
        end.tv_nsec -= 1000000000L;
        ++end.tv_sec;
    }
    while ((milliseconds < 0 ? sem_wait(s) : sem_timedwait(s, &end)) != 0) {
        if (errno != EINTR) return false;
    }
    while (sem_trywait(s) == 0) {
    }
    return true;
}

unsigned ProcessNumber() {
    return unsigned(getpid());
}

unsigned UserNumber() {
    return unsigned(geteuid());
}
