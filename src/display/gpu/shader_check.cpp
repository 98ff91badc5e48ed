/*
 * Tells why a SPIR-V module can't serve as a sprite's shader, or returns an empty string when it
 * can. The validator of SPIRV-Tools goes first, because Declarations reads operands without
 * checking how many there are. Declarations then passes once over the module, collecting types,
 * constants, decorations and variables, and afterwards matches each variable that reaches outside
 * the shader to something that sprites are drawn with.
 */
#include "display/gpu/shader_check.h"

#include <spirv-tools/libspirv.hpp>

#include <algorithm>
#include <cstring>
#include <unordered_map>
#include <vector>

namespace {

using Words = std::span<const std::uint32_t>;

// The numbers of the format, as far as the check goes by them.
namespace op {
// The order of the type numbers matters: Read keeps everything from TypeInt to TypePointer,
// including types without a name here.
enum : std::uint32_t {
    Extension = 10,
    ExtInstImport = 11,
    EntryPoint = 15,
    Capability = 17,
    TypeInt = 21,
    TypeFloat = 22,
    TypeVector = 23,
    TypeMatrix = 24,
    TypeImage = 25,
    TypeSampledImage = 27,
    TypeArray = 28,
    TypeStruct = 30,
    TypePointer = 32,
    Constant = 43,
    Variable = 59,
    Decorate = 71,
    MemberDecorate = 72
};
}
namespace decoration {
enum : std::uint32_t {
    ArrayStride = 6,
    BuiltIn = 11,
    Location = 30,
    Binding = 33,
    Set = 34,
    Offset = 35
};
}
namespace storage {
enum : std::uint32_t {
    Constant = 0,
    Input = 1,
    Uniform = 2,
    Output = 3,
    Private = 6,
    Function = 7
};
}

constexpr std::uint32_t fragmentStage = 4;
constexpr std::uint32_t fragmentCoordinate = 15;
// Matrix, Shader, ImageQuery, DerivativeControl, InterpolationFunction
constexpr std::uint32_t allowedCapabilities[] = {0, 1, 50, 51, 52};
// The size of UserBlock in gpu_submission.cpp, the largest block that is pushed for a custom
// shader.
constexpr std::uint64_t uniformBlockSize = 1344;

// Reads what a well-formed module declares. Operands are words behind the first of an instruction.
class Declarations {
public:
    explicit Declarations(Words module) {
        constexpr std::size_t headerSize = 5;
        for (std::size_t at = headerSize; at < module.size();) {
            // The upper half of the first word is the length including that word, the lower half
            // the code: 0x0004003B is a Variable (59) with three operands. A length of 0 would
            // keep the loop from moving on, but validation rules it out.
            const std::uint32_t length = module[at] >> 16;
            Read(module[at] & 0xFFFF, module.subspan(at + 1, length - 1));
            at += length;
        }
    }

    std::string FindFault(bool readsScene) const {
        // What Read noticed comes before the questions that need the whole module.
        if (!fault.empty()) return fault;
        if (entryPoints != 1) return "it must have one entry point";
        std::vector<std::uint32_t> slots;
        for (const Variable& variable : variables) {
            // These live inside the shader and need nothing from the engine.
            if (variable.storage == storage::Private || variable.storage == storage::Function) {
                continue;
            }
            const std::uint32_t slot = FindSlot(variable, readsScene);
            if (slot == 0) return "it wants something that sprites are not drawn with";
            // Two inputs at location 0, for example, would both get slot 2.
            if (std::count(slots.begin(), slots.end(), slot)) return "it names an input twice";
            slots.push_back(slot);
        }
        return "";
    }

private:
    struct Instruction {
        std::uint32_t code = 0;
        // Points into the module's own words, so the module has to outlive the Declarations.
        Words operands;
    };
    struct Variable {
        std::uint32_t id;
        std::uint32_t type;
        std::uint32_t storage;
    };

    // Puts the id in the upper half and the decoration or member number in the lower, so no two
    // pairs share a key: 5 and 30 give 5 * 2^32 + 30.
    static std::uint64_t KeyOf(std::uint32_t id, std::uint32_t what) {
        return std::uint64_t{id} << 32 | what;
    }

    // Only records, and judges what one instruction shows by itself. Types are resolved later, in
    // FindFault, since decorations come before the types and variables they belong to. Of several
    // faults, the last one stays.
    void Read(std::uint32_t code, Words operands) {
        switch (code) {
            case op::Capability:
                if (std::find(std::begin(allowedCapabilities), std::end(allowedCapabilities),
                              operands[0]) == std::end(allowedCapabilities)) {
                    fault = "it needs capability " + std::to_string(operands[0]);
                }
                break;
            case op::Extension:
                fault = "it needs an extension";
                break;
            case op::ExtInstImport:
                // The first operand is the id of the import; its name follows.
                if (TextAt(operands.subspan(1)) != "GLSL.std.450") fault = "it needs an extension";
                break;
            case op::EntryPoint:
                ++entryPoints;
                if (operands[0] != fragmentStage) fault = "it is no fragment shader";
                if (TextAt(operands.subspan(2)) != "main") fault = "its entry point isn't main";
                break;
            case op::Variable:
                // The instruction has the type before the id. This type is a pointer, which
                // FindSlot follows to what it points at.
                variables.push_back({operands[1], operands[0], operands[2]});
                break;
            case op::Decorate:
                // A decoration without a value is kept as 0, which GetDecoration can tell from one
                // that is absent.
                decorations[KeyOf(operands[0], operands[1])] =
                    operands.size() > 2 ? operands[2] : 0;
                break;
            case op::MemberDecorate:
                if (operands[2] == decoration::Offset) {
                    offsets[KeyOf(operands[0], operands[1])] = operands[3];
                }
                break;
            case op::Constant:
                // A constant has its type first and its id second, whereas types begin with their
                // id.
                definitions[operands[1]] = {code, operands};
                break;
            default:
                if (code >= op::TypeInt && code <= op::TypePointer) {
                    definitions[operands[0]] = {code, operands};
                }
        }
    }

    static std::string TextAt(Words words) {
        const auto* text = reinterpret_cast<const char*>(words.data());
        // Text is packed into words and ends with a zero byte; the limit keeps the search within
        // the operands.
        return {text, strnlen(text, words.size_bytes())};
    }

    const Instruction& Define(std::uint32_t id) const {
        // Its code 0 matches no type, so SizeOf counts an id that wasn't kept as endless.
        static const Instruction unknown;
        const auto found = definitions.find(id);
        return found == definitions.end() ? unknown : found->second;
    }

    // `missing` where there is none.
    std::uint32_t GetDecoration(std::uint32_t id, std::uint32_t what) const {
        const auto found = decorations.find(KeyOf(id, what));
        return found == decorations.end() ? missing : found->second;
    }

    // A vector of so many 32-bit numbers.
    bool IsVector(std::uint32_t type, std::uint32_t of, std::uint32_t length) const {
        const Instruction& vector = Define(type);
        if (vector.code != op::TypeVector || vector.operands[2] != length) return false;
        const Instruction& element = Define(vector.operands[1]);
        // Whole numbers must be unsigned. Floats are let through first, because they needn't have
        // a third operand to look at.
        return element.code == of && element.operands[1] == 32 &&
               (of == op::TypeFloat || element.operands[2] == 0);
    }

    bool IsPicture(std::uint32_t type) const {
        const Instruction& sampled = Define(type);
        if (sampled.code != op::TypeSampledImage) return false;
        constexpr std::uint32_t flat = 1;
        const Words image = Define(sampled.operands[1]).operands;
        // In order: it yields floats, is two-dimensional, no array, not multisampled, and meant to
        // be used with a sampler.
        return Define(image[1]).code == op::TypeFloat && image[2] == flat && image[4] == 0 &&
               image[5] == 0 && image[6] == 1;
    }

    // Bytes up to the end of what is inside; more than any block for what can't be told.
    std::uint64_t SizeOf(std::uint32_t type) const {
        // Far above uniformBlockSize, so whatever contains such a part is refused too.
        constexpr std::uint64_t endless = std::uint64_t{1} << 32;
        const auto& [code, operands] = Define(type);
        std::uint64_t size = 0;
        switch (code) {
            case op::TypeInt:
            case op::TypeFloat:
                return operands[1] / 8;
            case op::TypeVector:
                return operands[2] * SizeOf(operands[1]);
            case op::TypeMatrix:
                // Counts 16 bytes for each column, so four columns make 64.
                return operands[2] * std::uint64_t{16};
            case op::TypeArray: {
                const Instruction& length = Define(operands[2]);
                const std::uint32_t stride = GetDecoration(type, decoration::ArrayStride);
                // A length that is no plain constant, such as one that can be specialised, isn't
                // known here.
                if (length.code != op::Constant || stride == missing) return endless;
                // 64 elements with a stride of 16 make 1024 bytes.
                return std::min(std::uint64_t{length.operands[2]} * stride, endless);
            }
            case op::TypeStruct:
                // The first operand is the structure itself, so member 0 is operand 1. The
                // furthest end counts, as offsets needn't rise: 16 bytes at 0 and 1024 at 16 make
                // 1040.
                for (std::uint32_t member = 0; member + 1 < operands.size(); ++member) {
                    const auto offset = offsets.find(KeyOf(type, member));
                    if (offset == offsets.end()) return endless;
                    size = std::max(size, offset->second + SizeOf(operands[member + 1]));
                }
                return size;
            default:
                return endless;
        }
    }

    // A number for each thing that a sprite's shader is given; 0 for anything else.
    std::uint32_t FindSlot(const Variable& variable, bool readsScene) const {
        const std::uint32_t type = Define(variable.type).operands[2];
        const std::uint32_t location = GetDecoration(variable.id, decoration::Location);
        const std::uint32_t set = GetDecoration(variable.id, decoration::Set);
        const std::uint32_t binding = GetDecoration(variable.id, decoration::Binding);
        const std::uint32_t builtIn = GetDecoration(variable.id, decoration::BuiltIn);
        switch (variable.storage) {
            case storage::Input:
                // Other built-in inputs have no location, match none of the lines below and get 0.
                if (builtIn == fragmentCoordinate) return 1;
                if (location == 0 && IsVector(type, op::TypeFloat, 4)) return 2;
                if (location == 1 && IsVector(type, op::TypeFloat, 2)) return 3;
                if (location == 2 && IsVector(type, op::TypeInt, 2)) return 4;
                if (location == 3 && IsVector(type, op::TypeFloat, 4)) return 5;
                return 0;
            case storage::Output:
                return location == 0 && IsVector(type, op::TypeFloat, 4) ? 6 : 0;
            case storage::Constant:
                // SDL expects the pictures of a fragment shader in set 2 and its uniform blocks in
                // set 3. Binding 1 is the copy of the scene, which BindPictures binds only for
                // shaders that look at it. An absent binding is `missing`, which is above both
                // limits.
                if (set != 2 || binding > (readsScene ? 1u : 0u) || !IsPicture(type)) return 0;
                return 7 + binding;
            case storage::Uniform:
                // A smaller block will do: a shader may declare just the first 1056 bytes, those
                // of a plain sprite.
                return set == 3 && binding == 0 && SizeOf(type) <= uniformBlockSize ? 9 : 0;
            default:
                return 0;
        }
    }

    // Larger than any location, set or binding accepted above, so an absent decoration fails those
    // comparisons by itself.
    static constexpr std::uint32_t missing = UINT32_MAX;

    std::string fault;
    int entryPoints = 0;
    std::vector<Variable> variables;
    std::unordered_map<std::uint32_t, Instruction> definitions;    // of types and constants
    std::unordered_map<std::uint64_t, std::uint32_t> decorations;  // by what they stand at
    std::unordered_map<std::uint64_t, std::uint64_t> offsets;      // of the members of structures
};

}  // namespace

std::string FindShaderFault(Words spirv, bool readsScene) {
    std::string fault;
    spvtools::SpirvTools tools(SPV_ENV_VULKAN_1_0);
    // Each message replaces the one before it, so the last is reported, and of that only the first
    // line.
    tools.SetMessageConsumer([&](spv_message_level_t, const char*, const spv_position_t&,
                                 const char* message) { fault = message; });
    if (!tools.Validate(spirv.data(), spirv.size())) {
        return fault.empty() ? "it is damaged" : fault.substr(0, fault.find('\n'));
    }
    return Declarations(spirv).FindFault(readsScene);
}
