#pragma once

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
