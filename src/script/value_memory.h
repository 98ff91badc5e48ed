#pragma once

#include <cstddef>
#include <new>

#include "foundation/exception.h"

// Counts what the texts and lists of all script values take up. While a script runs they can't grow
// beyond the limit, so that one which doubles a value again and again ends with an error, and not
// with the machine. What a world has stored always loads.
class ValueMemory {
public:
    class Full : public BasicException {
    public:
        using BasicException::BasicException;
    };

    static inline std::size_t limit = std::size_t{1} << 30;
    static inline bool isLimited = false;

    static void Take(std::size_t bytes) {
        RequireRoom(bytes);
        Add(bytes);
    }
    static void Add(std::size_t bytes) { taken += bytes; }
    static void GiveBack(std::size_t bytes) { taken -= bytes; }
    static void RequireRoom(std::size_t bytes) {
        if (isLimited && taken + bytes > limit) ThrowFull();
    }

    // About what each piece costs besides its content.
    static constexpr std::size_t perPiece = 64;

private:
    [[noreturn]] static void ThrowFull() {
        throw Full("The texts and lists of all scripts together have reached their limit of 1 GB");
    }
    static inline std::size_t taken = 0;
};

// For the storage of lists.
template <class T>
struct ValueAllocator {
    using value_type = T;

    ValueAllocator() = default;
    template <class U>
    ValueAllocator(const ValueAllocator<U>&) {}

    T* allocate(std::size_t count) {
        ValueMemory::Take(count * sizeof(T) + ValueMemory::perPiece);
        return static_cast<T*>(::operator new(count * sizeof(T)));
    }
    void deallocate(T* memory, std::size_t count) {
        ValueMemory::GiveBack(count * sizeof(T) + ValueMemory::perPiece);
        ::operator delete(memory);
    }
    template <class U>
    bool operator==(const ValueAllocator<U>&) const {
        return true;
    }
};
