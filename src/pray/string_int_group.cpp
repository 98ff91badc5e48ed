#include "pray/string_int_group.h"

#include <algorithm>
#include <cstring>

namespace {

// Takes values off the front of a chunk's data. After the first one that isn't all there, nothing
// more is read.
class TagReader {
public:
    explicit TagReader(std::string_view data) : rest(data) {}

    bool Integer(std::int32_t& value) {
        if (rest.size() < sizeof value) return End();
        std::memcpy(&value, rest.data(), sizeof value);
        rest.remove_prefix(sizeof value);
        return true;
    }
    bool Name(std::string& name) {
        std::int32_t length = 0;
        return Integer(length) && Bytes(std::max(0, length), name);
    }
    bool Text(std::string& text) {
        std::int32_t length = 0;
        return Integer(length) && Bytes(length, text);
    }

private:
    bool Bytes(std::int32_t length, std::string& bytes) {
        const auto size = static_cast<std::size_t>(length);
        if (length < 0 || rest.size() < size) return End();
        bytes = rest.substr(0, size);
        rest.remove_prefix(size);
        return true;
    }
    bool End() {
        rest = {};
        return false;
    }

    std::string_view rest;
};

void Append(std::string& data, std::size_t number) {
    const auto value = static_cast<std::int32_t>(number);
    data.append(reinterpret_cast<const char*>(&value), sizeof value);
}

void Append(std::string& data, const std::string& text) {
    Append(data, text.size());
    data += text;
}

template <class Tags>
auto* Find(const Tags& tags, std::string_view name) {
    const auto found = tags.find(name);
    return found != tags.end() ? &found->second : nullptr;
}

}  // namespace

const std::int32_t* StringIntGroup::FindInteger(std::string_view name) const {
    return Find(integers, name);
}

const std::string* StringIntGroup::FindString(std::string_view name) const {
    return Find(strings, name);
}

StringIntGroup StringIntGroup::Read(std::string_view data) {
    StringIntGroup group;
    TagReader reader(data);
    std::string name;
    std::int32_t left = 0;
    for (reader.Integer(left); left > 0; --left) {
        std::int32_t value = 0;
        if (!reader.Name(name) || !reader.Integer(value)) return group;
        group.integers[name] = value;
    }
    for (reader.Integer(left); left > 0; --left) {
        std::string value;
        if (!reader.Name(name) || !reader.Text(value)) return group;
        group.strings[name] = std::move(value);
    }
    return group;
}

std::string StringIntGroup::Write() const {
    std::string data;
    Append(data, integers.size());
    for (const auto& [name, value] : integers) {
        Append(data, name);
        Append(data, static_cast<std::size_t>(value));
    }
    Append(data, strings.size());
    for (const auto& [name, value] : strings) {
        Append(data, name);
        Append(data, value);
    }
    return data;
}
