#include "display/shader_pack.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <sstream>
#include <utility>

#include "display/console.h"
#include "foundation/directory_manager.h"
#include "foundation/file_path.h"
#include "foundation/player_settings.h"
#include "foundation/strings.h"
#include "platform/paths.h"

namespace {

constexpr std::size_t largestFile = 8388608;
constexpr std::uint32_t containerVersion = 1;
constexpr std::uint32_t interfaceVersion = 1;
constexpr std::size_t headerSize = 24;
constexpr std::size_t sectionEntrySize = 12;
constexpr std::uint32_t mostSections = 64;
constexpr std::uint32_t widestBleed = 4096;

struct Cache {
    std::map<std::string, std::unique_ptr<ShaderPack>> loaded;
    std::set<std::string> failed;  // and reported
    std::optional<bool> enabled;
};

Cache& GetCache() {
    static Cache cache;
    return cache;
}

// Little-endian, and inside the file.
std::uint32_t ReadNumber(std::string_view file, std::size_t offset) {
    std::uint32_t number = 0;
    for (std::size_t i = 4; i-- > 0;) {
        number = number << 8 | static_cast<std::uint8_t>(file[offset + i]);
    }
    return number;
}

template <class... Parts>
std::string Join(const Parts&... parts) {
    std::ostringstream text;
    (text << ... << parts);
    return text.str();
}

void ReportFolders(const std::string& key, const std::string& path) {
    const bool exists = PathExists(path);
    PrintError("  shader path details: key='", key, "', resolved='", path, "', absolute='",
               AbsolutePath(path), "', cwd='", WorkingFolder(), "', exists=", exists ? "yes" : "no",
               ", regular-file=", FileExists(path) ? "yes" : "no");
    std::ostringstream folders;
    folders << "  configured shader directories: current-user='"
            << DirectoryManager::GetDirectory(DirectoryKind::Shaders, 0, true) << "', main='"
            << DirectoryManager::GetDirectory(DirectoryKind::Shaders, 0, false) << "'";
    for (std::int32_t set = 1; set < DirectoryManager::GetSetCount(DirectoryKind::Shaders); ++set) {
        folders << ", auxiliary[" << set << "]='"
                << DirectoryManager::GetDirectory(DirectoryKind::Shaders, set, false) << "'";
    }
    PrintError(folders.str());
}

}  // namespace

std::string ShaderPack::KeyOf(std::string name) {
    MakeSafeFileName(name);
    return LowerCased(std::move(name));
}

std::string ShaderPack::ResolvePath(const std::string& name) {
    return FilePath(KeyOf(name) + ".qvshad", DirectoryKind::Shaders).GetLocation();
}

bool ShaderPack::FileExists(const std::string& name) {
    return !name.empty() && PathExists(ResolvePath(name));
}

bool ShaderPack::UserShadersEnabled() {
    std::optional<bool>& enabled = GetCache().enabled;
    if (!enabled) enabled = ReadIntegerSetting("UserShaders") != 0;
    return *enabled;
}

void ShaderPack::Forget(const std::string& name) {
    GetCache().loaded.erase(KeyOf(name));
    GetCache().failed.erase(KeyOf(name));
}

void ShaderPack::FreeAll() {
    GetCache() = {};
}

ShaderPack* ShaderPack::Load(const std::string& name) {
    if (name.empty()) return nullptr;
    Cache& cache = GetCache();
    const std::string key = KeyOf(name);
    if (const auto known = cache.loaded.find(key); known != cache.loaded.end()) {
        return known->second.get();
    }
    const std::string path = ResolvePath(name);
    auto pack = std::make_unique<ShaderPack>();
    std::string file, problem;
    errno = 0;
    const bool opened = ReadWholeFile(path, file);
    if (opened) {
        problem = pack->Parse(file);
    } else {
        const int code = errno;
        problem = Join("cannot open ", path);
        if (code != 0) problem += Join(": ", std::strerror(code), " (errno ", code, ")");
    }
    if (problem.empty()) return (cache.loaded[key] = std::move(pack)).get();
    // It is tried again every time, so that a mended file is found, but that is no news.
    if (cache.failed.insert(key).second) {
        PrintError("ShaderPack '", name, "': ", problem);
        if (!opened) ReportFolders(key, path);
    }
    return nullptr;
}

std::string ShaderPack::Parse(std::string_view file) {
    if (file.size() < headerSize) return "file too small";
    if (file.size() > largestFile) {
        return Join("file too large (", file.size(), " bytes, limit ", largestFile, ")");
    }
    if (!file.starts_with("QVSHADPK")) return "bad magic";
    if (const std::uint32_t version = ReadNumber(file, 8); version != containerVersion) {
        return Join("container version ", version, " (engine wants ", containerVersion, ")");
    }
    if (const std::uint32_t version = ReadNumber(file, 12); version != interfaceVersion) {
        return Join("interface version ", version, " (engine wants ", interfaceVersion,
                    ") - rebuild the pack");
    }
    const std::uint32_t count = ReadNumber(file, 16);
    if (count > mostSections) return "too many sections";
    const std::size_t tableEnd = headerSize + count * sectionEntrySize;
    if (file.size() < tableEnd) return "truncated section table";

    std::vector<std::pair<std::size_t, std::size_t>> taken;
    std::set<std::string_view> seen;
    for (std::size_t entry = headerSize; entry < tableEnd; entry += sectionEntrySize) {
        const std::string_view tag = file.substr(entry, 4);
        const std::size_t offset = ReadNumber(file, entry + 4);
        const std::size_t size = ReadNumber(file, entry + 8);
        if (offset > file.size() || size > file.size() - offset) return "section out of bounds";
        if (size > 0) {
            if (offset < tableEnd) return "section overlaps header/table";
            const std::size_t end = offset + size;
            for (const auto& [from, to] : taken) {
                if (offset < to && from < end) return "overlapping sections";
            }
            taken.emplace_back(offset, end);
        }
        const std::string_view data = file.substr(offset, size);
        const std::vector<std::uint8_t> bytes(data.begin(), data.end());
        if (tag == "SPV ") {
            spirv = bytes;
        } else if (tag == "DXIL") {
            dxil = bytes;
        } else if (tag == "DXBC") {
            dxbc = bytes;
        } else if (tag == "GLSL") {
            glsl = data;
        } else if (tag == "MSL ") {
            // Its compiler takes a text with a zero at the end.
            msl = data;
            msl.push_back('\0');
        } else if (tag == "HL51") {
            hlsl = data;
        } else if (tag == "META") {
            ParseMetadata(data);
        } else {
            continue;
        }
        if (!seen.insert(tag).second) return Join("duplicate '", tag, "' section");
    }
    const bool hasCode =
        !spirv.empty() || !msl.empty() || !hlsl.empty() || !dxil.empty() || !dxbc.empty();
    return hasCode ? "" : "no shader code sections";
}

void ShaderPack::ParseMetadata(std::string_view data) {
    if (data.size() < 4) return;
    const auto side = [&](std::size_t index) {
        return static_cast<int>(std::min(ReadNumber(data, index * 4), widestBleed));
    };
    if (data.size() < 16) {
        bleed = {side(0), side(0), side(0), side(0)};
        return;
    }
    bleed = {side(0), side(1), side(2), side(3)};
    readsScene = data.size() >= 20 && (ReadNumber(data, 16) & 1) != 0;
}

bool ShaderPack::CompileHLSL(const std::string& name) const {
    if (!dxbc.empty()) return true;
    PrintError(
        "ShaderPack '", name, "': ",
        hlsl.empty() ? "no HLSL section for DXBC" : "d3dcompiler_47.dll / D3DCompile unavailable");
    return false;
}
