#include "foundation/configurator.h"

#include <algorithm>

#include "foundation/numbers.h"
#include "foundation/strings.h"
#include "platform/durable_file.h"
#include "platform/paths.h"
#include "platform/system_text.h"

namespace {

// Reads one line of a file: a key, a value and perhaps a comment.
class Line {
public:
    explicit Line(std::string_view text) : text(text) {}

    // False when the line can't be understood. The key stays empty when there is nothing on it.
    bool Parse(std::string& key, std::string& value) {
        SkipBlanks();
        if (!Token(key)) return false;
        if (key.empty()) return true;
        SkipBlanks();
        // A comment in the value's place is more likely a value that begins with "#".
        if (!AtEnd() && text[position] == '#') return false;
        if (!Token(value)) return false;
        SkipBlanks();
        return AtEnd() || text[position] == '#';
    }

private:
    bool AtEnd() const { return position == text.size(); }

    void SkipBlanks() {
        while (!AtEnd() && IsWhiteSpace(text[position]))
            ++position;
    }

    bool Token(std::string& token) {
        token.clear();
        if (AtEnd() || text[position] == '#') return true;
        if (text[position] != '"') {
            while (!AtEnd() && !IsWhiteSpace(text[position]))
                token += text[position++];
            return true;
        }
        for (++position; !AtEnd();) {
            char c = text[position++];
            if (c == '"') return true;
            if (c == '\\') {
                if (AtEnd()) return true;
                switch (text[position++]) {
                    case '"':
                        c = '"';
                        break;
                    case '\\':
                        c = '\\';
                        break;
                    case 'n':
                        c = '\n';
                        break;
                    case 'r':
                        c = '\r';
                        break;
                    case 't':
                        c = '\t';
                        break;
                    default:
                        return false;
                }
            }
            token += c;
        }
        return true;
    }

    std::string_view text;
    std::size_t position = 0;
};

void AppendToken(std::string& line, const std::string& text) {
    const bool plain =
        (text.empty() || text[0] != '#') && std::none_of(text.begin(), text.end(), [](char c) {
            return IsWhiteSpace(c) || c == '"' || c == '\\';
        });
    if (plain) {
        line += text;
        return;
    }
    line += '"';
    for (const char c : text) {
        switch (c) {
            case '\t':
                line += "\\t";
                break;
            case '\n':
                line += "\\n";
                break;
            case '\r':
                line += "\\r";
                break;
            case '"':
                line += "\\\"";
                break;
            case '\\':
                line += "\\\\";
                break;
            default:
                line += c;
        }
    }
    line += '"';
}

}  // namespace

Configurator& Configurator::User() {
    static Configurator configurator;
    return configurator;
}

Configurator& Configurator::Machine() {
    static Configurator configurator;
    return configurator;
}

bool Configurator::Read(const std::string& name) {
    fileName = name;
    path = AbsolutePath(name);
    return ReadFile(entries);
}

bool Configurator::ReadFile(Entries& found) {
    problem.clear();
    std::string content;
    if (!ReadWholeFile(path, content)) {
        if (PathExists(path)) problem = fileName + " can't be opened.";
        return problem.empty();
    }
    std::string key;
    std::string value;
    int number = 0;
    const std::string_view text = WithoutMark(content);
    for (std::size_t begin = 0; begin < text.size();) {
        const std::size_t end = std::min(text.find('\n', begin), text.size());
        const std::string_view line = text.substr(begin, end - begin);
        ++number;
        if (!Line(line).Parse(key, value)) {
            problem = "Line " + std::to_string(number) + " of " + fileName +
                      " is not a name and a value: " + std::string(line);
            return false;
        }
        begin = end + 1;
        if (key.empty()) continue;
        found[key] = value;
    }
    return true;
}

bool Configurator::Write() {
    if (changes.empty()) return true;
    // What stands behind a bad line isn't known, and must not be lost.
    Entries file;
    if (!ReadFile(file)) return false;
    for (const std::string& key : changes) {
        if (const auto entry = entries.find(key); entry != entries.end()) {
            file[key] = entry->second;
        } else {
            file.erase(key);
        }
    }
    std::string content;
    for (const auto& [key, value] : file) {
        AppendToken(content, key);
        content += ' ';
        AppendToken(content, value);
        content += '\n';
    }
    if (!ReplaceFile(path, content)) return false;
    changes.clear();
    return true;
}

void Configurator::Clear() {
    entries.clear();
    changes.clear();
    fileName.clear();
    path.clear();
    problem.clear();
}

void Configurator::Get(std::string_view key, std::string& value) const {
    const auto found = entries.find(key);
    if (found != entries.end()) value = FromUtf8IfWhole(found->second);
}

void Configurator::GetInteger(std::string_view key, std::int32_t& value) const {
    if (const auto found = entries.find(key); found != entries.end())
        value = ToInt32(found->second);
}

void Configurator::GetFlag(std::string_view key, std::uint8_t& value) const {
    std::int32_t number = value;
    GetInteger(key, number);
    value = static_cast<std::uint8_t>(number);
}

void Configurator::GetBool(std::string_view key, bool& value) const {
    if (const auto found = entries.find(key); found != entries.end()) {
        value = found->second == "1" || found->second == "true";
    }
}

void Configurator::GetFloat(std::string_view key, float& value) const {
    const auto found = entries.find(key);
    if (found == entries.end()) return;
    std::string text = found->second;
    std::replace(text.begin(), text.end(), ',', '.');
    value = ToFloat(text);
}

std::string Configurator::GetString(std::string_view key) const {
    std::string value;
    Get(key, value);
    return value;
}

void Configurator::Set(const std::string& key, const std::string& value) {
    // A file can't hold an entry without a key.
    if (fileName.empty() || key.empty()) return;
    const auto [entry, isNew] = entries.try_emplace(key);
    if (!isNew && FromUtf8IfWhole(entry->second) == value) return;
    entry->second = value;
    changes.insert(key);
}

void Configurator::Remove(std::string_view key) {
    const auto found = entries.find(key);
    if (found == entries.end()) return;
    changes.insert(found->first);
    entries.erase(found);
}
