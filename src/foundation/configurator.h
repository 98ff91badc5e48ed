#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>

// A small text file of keys and values, such as user.cfg, held in memory. What was set here is
// written back by Write, at the latest when the object goes. The player may have edited the file
// meanwhile: all that wasn't set here stays as it is there. The new file is sorted and has no
// comments.
class Configurator {
public:
    Configurator() = default;
    ~Configurator() { Write(); }
    Configurator(const Configurator&) = delete;
    Configurator& operator=(const Configurator&) = delete;

    // The player's settings, "user.cfg", and those of the installation, "machine.cfg".
    static Configurator& User();
    static Configurator& Machine();

    // Binds this to a file and adds what the file holds. A missing file is an empty one. False for
    // a file that can't be read or understood. Nothing is written over such a file.
    bool Read(const std::string& name);
    // True when the file holds all that was set here.
    bool Write();
    // Forgets the file and all that was read or set, without writing anything.
    void Clear();

    const std::string& GetFileName() const { return fileName; }
    // What was wrong with the file, for the player to mend. Empty when nothing was.
    const std::string& GetProblem() const { return problem; }
    bool Contains(std::string_view key) const { return entries.find(key) != entries.end(); }

    // Each leaves the value alone, and with it the caller's default, when the key is missing.
    void Get(std::string_view key, std::string& value) const;
    void GetInteger(std::string_view key, std::int32_t& value) const;
    void GetFlag(std::string_view key, std::uint8_t& value) const;  // an integer's low 8 bits
    void GetBool(std::string_view key, bool& value) const;          // true for "1" and "true"
    void GetFloat(std::string_view key, float& value) const;        // a comma counts as a point
    // The value, or an empty text.
    std::string GetString(std::string_view key) const;

    // Needs a file name: without one it does nothing.
    void Set(const std::string& key, const std::string& value);
    void Remove(std::string_view key);

    // Shorthand for the two global ones.
    static void GetUserFlag(std::string_view key, std::uint8_t& v) { User().GetFlag(key, v); }
    static void GetUserBool(std::string_view key, bool& v) { User().GetBool(key, v); }
    static void GetUserFloat(std::string_view key, float& v) { User().GetFloat(key, v); }
    static std::string GetMachineString(std::string_view key) { return Machine().GetString(key); }

private:
    using Entries = std::map<std::string, std::string, std::less<>>;

    bool ReadFile(Entries& found);

    Entries entries;
    std::set<std::string, std::less<>> changes;  // the keys that were set or removed since a Write
    std::string fileName;
    std::string path;  // complete: the working folder may change
    std::string problem;
};
