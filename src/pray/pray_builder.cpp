/*
 * Turns a source text into chunks and adds them to a PRAY file, with a report of what was done.
 * Build goes through the text one token at a time: Advance fetches the next, and the other methods
 * look at that current token and move on from it. A chunk is written as soon as its statement is
 * complete, so an error keeps the earlier ones in the output. Errors travel as BuildError up to
 * BuildPrayFile, which puts their text behind the log.
 */
#include "pray/pray_builder.h"

#include <sstream>

#include "foundation/numbers.h"
#include "foundation/strings.h"
#include "foundation/tokeniser.h"
#include "platform/paths.h"
#include "platform/system_text.h"
#include "pray/pray_manager.h"
#include "pray/string_int_group.h"

namespace {

// Ends a build. Its text is the last thing in the report.
struct BuildError {
    std::string text;
};

class PrayBuilder {
public:
    PrayBuilder(const std::string& folderOfData, const std::string& outputFile)
        : folder(folderOfData), output(outputFile) {}

    void Build(const std::string& sourceFile) {
        log << "Embedded PRAYBuilder now processing...\n";
        std::string text;
        if (!FileExists(sourceFile) || !ReadWholeFile(sourceFile, text)) {
            throw BuildError{"Oh dear, couldn't open input file " + sourceFile};
        }
        // The tokeniser was made on this stream while it was empty, so no token may be fetched
        // before this.
        source.str(DecodeText(text));
        Advance();
        Expect(Tokeniser::String);  // the language
        Advance();
        // Each statement must end on the first token behind it, or the next one would start in the
        // wrong place.
        while (kind != Tokeniser::End)
            BuildStatement();
        log << "\n\n***END***\n\n";
    }

    std::ostringstream log;

private:
    // ---- Tokens ---------------------------------------------------------------------------------

    static const char* GetKindName(Tokeniser::Kind kind) {
        // Indexed with the kind itself, so the order here must stay that of the enumerators.
        constexpr const char* names[] = {"End of File", "***LEXER ERROR***", "Quoted String",
                                         "Numerical Value", "Symbol or keyword"};
        return names[kind];
    }

    bool IsSymbol(const char* symbol) const { return kind == Tokeniser::Symbol && token == symbol; }

    // Goes to the next token that isn't in a comment.
    void Advance() {
        // The outer loop is there for comments in a row: in "(- a -) (- b -) group" it runs twice
        // and stops at group. Comments don't nest, since a "(-" inside one is skipped like other
        // tokens.
        kind = tokeniser.Next(token);
        while (IsSymbol("(-")) {
            while (!IsSymbol("-)")) {
                kind = tokeniser.Next(token);
                if (kind == Tokeniser::End)
                    throw BuildError{"Unexpected end of file processing comment :("};
                if (IsSymbol("")) source.get();  // a letter that no token begins with
            }
            kind = tokeniser.Next(token);
        }
    }

    void Expect(Tokeniser::Kind expected) const {
        if (kind == expected) return;
        throw BuildError{"Error on line " + std::to_string(tokeniser.line) + ". Expecting " +
                         GetKindName(expected) + ", got " + GetKindName(kind) + " (" + token + ")"};
    }

    std::string AdvanceTo(Tokeniser::Kind expected) {
        Advance();
        Expect(expected);
        return token;
    }

    // ---- Chunks ---------------------------------------------------------------------------------

    void BuildStatement() {
        Expect(Tokeniser::Symbol);
        if (token == "group") {
            BuildGroup();
        } else if (token == "inline") {
            BuildInline();
        } else {
            throw BuildError{"Expecting group or inline, got " + token + " on line " +
                             std::to_string(tokeniser.line)};
        }
    }

    // Starts on the keyword and ends on the name. The type fills a header field of four bytes, so
    // "AGNT" passes and "AGENT" with five stops the build.
    void ReadTypeAndName() {
        constexpr std::size_t typeSize = 4;
        type = AdvanceTo(Tokeniser::Symbol);
        if (type.size() != typeSize) {
            throw BuildError{
                "Expecting chunk symbol type. It was not four chars. PRAYBuilder aborting.\n"
                "Offending token was " +
                type + " on line " + std::to_string(tokeniser.line)};
        }
        name = AdvanceTo(Tokeniser::String);
    }

    void BuildGroup() {
        log << "Please wait, preparing StringIntGroup chunk...\n";
        ReadTypeAndName();
        log << "Chunk is of type: " << type << " and is called " << name << '\n';
        StringIntGroup group;
        Advance();
        // A symbol where a key should stand is the keyword of the next statement and ends the
        // group, while a number there fails in Expect. A key with nothing behind it gets as far as
        // ReadTag, which refuses the end of the text.
        while (kind != Tokeniser::Symbol && kind != Tokeniser::End) {
            Expect(Tokeniser::String);
            const std::string key = token;
            Advance();
            ReadTag(group, key);
            Advance();
        }
        AddChunk(group.Write(), "group");
    }

    void ReadTag(StringIntGroup& group, const std::string& key) {
        // Integers and texts are kept apart, so one key may have one of each without a warning.
        // Within a kind, the later value replaces the earlier one: after "Agent Type" 0 and "Agent
        // Type" 1, the group holds 1.
        const std::string* before = group.FindString(key);
        switch (kind) {
            case Tokeniser::Number:
                if (const std::int32_t* old = group.FindInteger(key))
                    WarnOfRedefinition(key, std::to_string(*old));
                group.integers[key] = ToInt32(token);
                return;
            case Tokeniser::String:
                if (before) WarnOfRedefinition(key, *before);
                group.strings[key] = token;
                return;
            case Tokeniser::Symbol:
                if (before) log << "Warning redefinition of file tag " << key << '\n';
                if (token != "@") {
                    throw BuildError{
                        "The only valid symbol in this context is \"@\". Error on line " +
                        std::to_string(tokeniser.line)};
                }
                group.strings[key] = ReadNamedFile("Trying to add a file mapping to ");
                return;
            default:
                throw BuildError{"Expecting number,symbol or string. Error on line " +
                                 std::to_string(tokeniser.line)};
        }
    }

    // Must run before the tag is overwritten, and while the current token is still the new value.
    void WarnOfRedefinition(const std::string& key, const std::string& before) {
        log << "Warning, redefinition of " << key << " from " << before << " to " << token << '\n';
    }

    void BuildInline() {
        log << "Parsing inline chunk...\n";
        ReadTypeAndName();
        // The name is changed before it is logged and stored, so the report shows the one that the
        // chunk really bears.
        MakeSafeFileName(name);
        log << "Chunk is of type: " << type << " and is called " << name << '\n';
        const std::string data = ReadNamedFile("The data for the inline chunk comes from ");
        AddChunk(data, "chunk");
        Advance();
    }

    std::string ReadNamedFile(const char* remark) {
        std::string file = AdvanceTo(Tokeniser::String);
        MakeSafeFileName(file);
        log << remark << file << '\n';
        std::string content;
        if (!FileExists(folder + file) || !ReadWholeFile(folder + file, content)) {
            throw BuildError{"Oh dear, couldn't open the file " + file + " :("};
        }
        return content;
    }

    void AddChunk(const std::string& data, const std::string& what) {
        try {
            // One that knows no other files: their names don't matter here.
            PrayManager().AddChunkToFile(name, type, output, data);
        } catch (const PrayException& error) {
            // Turned into a BuildError, the only kind that BuildPrayFile catches, so that the
            // report still gets the log and the reason.
            throw BuildError{"Erkleroo, excepted during " + what + " add :( (" + error.what() +
                             ")"};
        }
    }

    const std::string& folder;
    const std::string& output;
    std::istringstream source;
    // Must stand behind source, since members are made in the order in which they are declared and
    // this one takes the stream.
    Tokeniser tokeniser{source};
    Tokeniser::Kind kind = Tokeniser::End;
    std::string token;
    std::string type;
    std::string name;
};

}  // namespace

PrayBuild BuildPrayFile(const std::string& folder, const std::string& source,
                        const std::string& output) {
    if (!FolderExists(folder)) {
        return {false, "Embedded PRAYBuilder could not change directory to " + folder};
    }
    // Made outside the try block, so that its log can still be read after an error.
    PrayBuilder builder(folder, output);
    try {
        builder.Build(source);
        return {true, builder.log.str()};
    } catch (const BuildError& error) {
        return {false, builder.log.str() + error.text + '\n'};
    }
}
