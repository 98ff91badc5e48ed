#pragma once

#include <cstdint>
#include <exception>
#include <string>
#include <utility>

// The root of the engine's own exceptions. A member carries one text for people, which whoever
// catches it shows or logs; many begin with a code such as "CRA0005:".
class BasicException : public std::exception {
public:
    explicit BasicException(std::string text) : message(std::move(text)) {}
    const char* what() const noexcept override { return message.c_str(); }

private:
    std::string message;
};

// The exceptions of files, pictures, genomes and sounds also carry a number that tells apart the
// places that throw them.
class NumberedException : public BasicException {
public:
    NumberedException(std::string text, int where)
        : BasicException(std::move(text)), number(static_cast<std::uint16_t>(where)) {}
    std::uint16_t GetNumber() const { return number; }

private:
    std::uint16_t number;
};
