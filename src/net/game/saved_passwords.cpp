#include "net/game/saved_passwords.h"

#include <sodium.h>

#include "foundation/configurator.h"
#include "foundation/directory_manager.h"
#include "platform/paths.h"
#include "platform/private_file.h"

namespace {

// Stands before encrypted ones. Those of older versions are in clear text.
constexpr std::string_view mark = "sealed:";

// The file of the player's own, a copy if there is only one beside the game.
std::string FindOwnFile(const std::string& name) {
    const std::string path = DirectoryManager::GetUserDataRoot() + name;
    std::string content;
    if (!FileExists(path) && ReadWholeFile(name, content)) MakePrivateFile(path, content);
    return path;
}

std::string MakeEntryName(const std::string& user) {
    return "Password " + user;
}

std::string RandomBytes(std::size_t size) {
    std::string bytes(size, '\0');
    randombytes_buf(bytes.data(), size);
    return bytes;
}

unsigned char* Bytes(std::string& text) {
    return reinterpret_cast<unsigned char*>(text.data());
}

// The key is made when it is first needed. Empty when there can't be one.
std::string GetKey() {
    if (sodium_init() < 0) return "";
    const std::string path = FindOwnFile("password.key");
    std::string key;
    MakePrivateFile(path, RandomBytes(crypto_secretbox_KEYBYTES));  // unless there is one
    if (!ReadWholeFile(path, key) || key.size() != crypto_secretbox_KEYBYTES) return "";
    return key;
}

std::string Seal(std::string password, std::string key) {
    std::string sealed = RandomBytes(crypto_secretbox_NONCEBYTES);
    sealed.resize(sealed.size() + crypto_secretbox_MACBYTES + password.size());
    crypto_secretbox_easy(Bytes(sealed) + crypto_secretbox_NONCEBYTES, Bytes(password),
                          password.size(), Bytes(sealed), Bytes(key));
    std::string text(sealed.size() * 2 + 1, '\0');
    sodium_bin2hex(text.data(), text.size(), Bytes(sealed), sealed.size());
    text.pop_back();
    return std::string(mark) + text;
}

// Empty when it was sealed with another key, or is damaged.
std::string Unseal(std::string_view text, std::string key) {
    std::string sealed(text.size() / 2, '\0');
    std::size_t size = 0;
    constexpr std::size_t least = crypto_secretbox_NONCEBYTES + crypto_secretbox_MACBYTES;
    if (sodium_hex2bin(Bytes(sealed), sealed.size(), text.data(), text.size(), nullptr, &size,
                       nullptr) != 0 ||
        size < least || key.empty()) {
        return "";
    }
    std::string password(size - least, '\0');
    const int failure =
        crypto_secretbox_open_easy(Bytes(password), Bytes(sealed) + crypto_secretbox_NONCEBYTES,
                                   size - crypto_secretbox_NONCEBYTES, Bytes(sealed), Bytes(key));
    return failure ? "" : password;
}

// Whoever writes the file anew leaves its rights as they are.
void Open(Configurator& passwords) {
    const std::string path = FindOwnFile("password.cfg");
    MakePrivate(path);
    passwords.Read(path);
}

}  // namespace

std::string SavedPasswords::Find(const std::string& user) {
    Configurator passwords;
    Open(passwords);
    const std::string saved = passwords.GetString(MakeEntryName(user));
    if (saved.starts_with(mark))
        return Unseal(std::string_view(saved).substr(mark.size()), GetKey());
    if (!saved.empty()) Save(user, saved);
    return saved;
}

void SavedPasswords::Save(const std::string& user, const std::string& password) {
    const std::string key = GetKey();
    if (key.empty()) return;
    MakePrivateFile(FindOwnFile("password.cfg"), "");  // unless there is one
    Configurator passwords;
    Open(passwords);
    passwords.Set(MakeEntryName(user), Seal(password, key));
}

void SavedPasswords::Forget(const std::string& user) {
    Configurator passwords;
    Open(passwords);
    passwords.Remove(MakeEntryName(user));
}
