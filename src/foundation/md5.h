#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

// The MD5 digest of RFC 1321, to make names that don't collide. It protects nothing.
class Md5 {
public:
    void Add(const void* data, std::size_t size);
    template <class T>
    void AddValue(const T& value) {
        Add(&value, sizeof value);
    }
    // The digest of one text.
    static std::array<std::uint32_t, 4> Of(std::string_view text) {
        Md5 digest;
        digest.Add(text.data(), text.size());
        return digest.Finish();
    }
    // The digest as four words, each least significant byte first. Ends the digest.
    std::array<std::uint32_t, 4> Finish();

private:
    void AddBlock(const unsigned char* block);

    std::array<std::uint32_t, 4> state{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
    std::array<unsigned char, 64> buffer{};
    std::uint64_t length = 0;
};
