#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "images/shader_params.h"

// A fragment shader that game content brings along: one file in the shaders folder, which holds the
// same shader in the forms that different graphics cards take. Packs are read once and kept by
// name; names that differ only in letter case are the same.
class ShaderPack {
public:
    // Null when there is no such pack or its file is damaged, and for an empty name. The reason is
    // told on standard error, once for each name. Good until the pack is forgotten.
    static ShaderPack* Load(const std::string& name);
    static bool FileExists(const std::string& name);
    static std::string ResolvePath(const std::string& name);
    // The player's setting. Without them everything is drawn unshaded.
    static bool UserShadersEnabled();

    // The next Load reads the file again.
    static void Forget(const std::string& name);
    // The same for all, and the setting is read again.
    static void FreeAll();

    // Takes what a file holds. Answers what is wrong with it, or an empty text.
    std::string Parse(std::string_view file);
    // Makes sure that there is DXBC. There is no compiler for it here, so only packs that bring it
    // have some.
    bool CompileHLSL(const std::string& name) const;

    // --- The shader in its forms; empty where the pack has none ---

    std::vector<std::uint8_t> spirv;
    std::vector<std::uint8_t> dxil;
    std::vector<std::uint8_t> dxbc;
    std::string glsl;
    std::string msl;
    std::string hlsl;

    // --- What it needs ---

    // How far it draws outside its sprite, unless the sprite says otherwise.
    ShaderMargins bleed;
    // It looks at the scene behind its sprite.
    bool readsScene = false;

private:
    static std::string KeyOf(std::string name);
    void ParseMetadata(std::string_view data);
};
