#pragma once

#include <string>

// The passwords that the player wants to be remembered, by the name of the user. They stand in
// "password.cfg", encrypted under the key in "password.key". Only he can read either.
namespace SavedPasswords {
std::string Find(const std::string& user);  // empty when there is none
void Save(const std::string& user, const std::string& password);
void Forget(const std::string& user);
}  // namespace SavedPasswords
