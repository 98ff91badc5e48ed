/*
 * Turns the text of a music script into tracks, layers, effects and blocks of assignments, by
 * recursive descent over a tokenizer that holds one current token. The methods for items are
 * called after their keyword was taken and leave the token behind the item, so one loop serves the
 * different kinds of block. Names of variables become pointers while the script is read, which is
 * why their owners must exist before and stay in place. The members track and layer tell the
 * expression code which scope is open. The first error ends the reading with an exception.
 */
#include "sound/music/music_script.h"

#include <algorithm>
#include <string>

#include "foundation/exception.h"
#include "foundation/strings.h"
#include "sound/music/music_tokenizer.h"

namespace {

using Kind = MusicTokenizer::Kind;

// The first of several equal names wins, so a second block with the name of an earlier track or
// layer is read into that earlier one. Null when the name isn't there.
template <class Named>
auto FindNamed(const std::vector<std::unique_ptr<Named>>& all, std::string_view name) {
    const auto found = std::find_if(all.begin(), all.end(), [name](const auto& candidate) {
        return EqualsIgnoringCase(candidate->name, name);
    });
    return found == all.end() ? nullptr : found->get();
}

// Reads the script twice. The first reading makes the tracks, their layers and all variables; the
// second one fills them in, so that expressions may use what is declared further down.
class Reader {
public:
    Reader(std::string_view script, MusicUpdatable& itsMusic, MusicScore& itsScore)
        : source(script), token(script), music(itsMusic), score(itsScore) {}

    // Whatever isn't a declaration is stepped over token by token in the first reading, so a
    // keyword in the wrong place is reported only by the second.
    void Read() {
        while (token.kind != Kind::End) {
            if (!Declare(music, nullptr)) token.Next();
        }
        // A new tokenizer begins at the top again. By now the variables exist, so GetVariable can
        // give out their addresses.
        token = MusicTokenizer(source);
        while (token.kind != Kind::End)
            ReadTopItem(TakeName());
        // The global Initialise block runs once, after the whole script was read; a script that
        // fails on the way never gets here.
        Run(music.initialise);
    }

private:
    // The line is that of the current token. A check made before token.Next() therefore points at
    // the offending token itself, while a complaint about a keyword that was already taken points
    // at what follows it.
    [[noreturn]] void Fail(const std::string& what) const {
        throw BasicException("line " + std::to_string(token.GetLine()) + ": " + what);
    }

    // ---- Tokens ---------------------------------------------------------------------------------

    // Text that isn't one of the script's own words never has these signs.
    bool Is(std::string_view text) const { return token.text == text; }

    void Take(std::string_view text) {
        if (!Is(text)) Fail("\"" + std::string(text) + "\" was expected");
        token.Next();
    }
    std::string TakeName() {
        if (token.kind != Kind::Name) Fail("a name was expected");
        const std::string name(token.text);
        token.Next();
        return name;
    }
    float TakeNumber() {
        if (token.kind != Kind::Number) Fail("a number was expected");
        const float value = token.value;
        token.Next();
        return value;
    }
    template <class Value>
    Value InParentheses(Value (Reader::*take)()) {
        Take("(");
        const Value value = (this->*take)();
        Take(")");
        return value;
    }
    std::string TakeNameInParentheses() { return InParentheses(&Reader::TakeName); }
    float TakeNumberInParentheses() { return InParentheses(&Reader::TakeNumber); }

    // ---- The first reading ----------------------------------------------------------------------

    // False when no declaration begins here.
    bool Declare(MusicUpdatable& scope, MusicTrack* track) {
        if (Is("Variable")) {
            token.Next();
            Take("(");
            const std::string name = TakeName();
            Take(",");
            scope.Declare(name, TakeNumber());
            Take(")");
        } else if (&scope == &music && Is("Track")) {
            score.tracks.push_back(DeclareBlock<MusicTrack>());
        } else if (track && Is("LoopLayer")) {
            // Layers need a track around them. DeclareBlock passes null for the body of a layer,
            // so layers don't nest.
            track->layers.push_back(DeclareBlock<MusicLoopLayer>());
        } else if (track && Is("AleotoricLayer")) {
            track->layers.push_back(DeclareBlock<MusicAleotoricLayer>());
        } else {
            return false;
        }
        return true;
    }

    // Makes the object for a block and searches its body for more declarations. What lies between
    // them is skipped, with only the braces counted.
    template <class Block>
    std::unique_ptr<Block> DeclareBlock() {
        token.Next();
        auto block = std::make_unique<Block>(TakeNameInParentheses());
        MusicTrack* const track = dynamic_cast<MusicTrack*>(block.get());
        Take("{");
        for (int depth = 1; depth > 0;) {
            if (Declare(*block, track)) continue;
            // Next() stays at the end of the script, so a missing brace would otherwise keep this
            // loop going for ever.
            if (token.kind == Kind::End) Fail("\"}\" was expected");
            // Each comparison counts as 0 or 1. The "{" of a Voice inside a layer takes depth from
            // 1 to 2, and its "}" back to 1. The brace that closes the block itself makes it 0 and
            // is stepped over too.
            depth += Is("{") - Is("}");
            token.Next();
        }
        return block;
    }

    // ---- Expressions ----------------------------------------------------------------------------

    MusicExpression::Operand TakeOperand() {
        MusicExpression::Operand operand;
        if (token.kind == Kind::Name) {
            // The innermost scope comes first, so a variable of the layer hides one of the same
            // name in the track or the music. A scope that isn't open is null and is passed over.
            for (MusicUpdatable* const scope :
                 {layer, static_cast<MusicUpdatable*>(track), &music}) {
                if (!operand.variable && scope)
                    operand.variable = scope->GetVariable(token.text, false);
            }
        } else if (token.kind == Kind::QualifiedName) {
            // "Drums_Volume" is the variable Volume of the layer Drums in the track that is being
            // read. Outside a track there are no layers to search, so the lookup fails below.
            const std::size_t split = token.text.find('_');
            MusicLayer* const named =
                track ? FindNamed(track->layers, token.text.substr(0, split)) : nullptr;
            if (named) operand.variable = named->GetVariable(token.text.substr(split + 1), false);
        } else {
            operand.constant = token.value;
            token.Next();
            return operand;
        }
        if (!operand.variable) Fail("there is no variable " + std::string(token.text));
        token.Next();
        return operand;
    }

    // Either a single operand, or an operator with two of them, as in "Operator(a, b)". Operands
    // are variables or numbers, so expressions don't nest.
    MusicExpression TakeExpression() {
        MusicExpression expression;
        if (!MusicExpression::FindOperator(token.text, expression.operation)) {
            expression.a = TakeOperand();
            return expression;
        }
        token.Next();
        Take("(");
        expression.a = TakeOperand();
        Take(",");
        expression.b = TakeOperand();
        Take(")");
        return expression;
    }

    // A block of assignments, to variables of the innermost scope.
    MusicAssignments TakeAssignments() {
        // Inside a voice this is still the layer, because reading a voice opens no scope of its
        // own.
        MusicUpdatable& scope = layer ? *layer : track ? *track : music;
        MusicAssignments assignments;
        Take("{");
        while (!Is("}")) {
            const std::string name = TakeName();
            // Asking for assignment leaves out the values that a script may only read, such as
            // BarCount and CurrentBeat of a track.
            float* const target = scope.GetVariable(name, true);
            if (!target) Fail(name + " can't be changed here");
            Take("=");
            // The assignment keeps pointers to the variables. Tracks and layers are held by
            // unique_ptr, so they don't move when the vectors around them grow.
            assignments.push_back({target, TakeExpression()});
        }
        token.Next();
        return assignments;
    }

    // ---- The second reading ---------------------------------------------------------------------

    void ReadTopItem(const std::string& keyword) {
        if (keyword == "Track") {
            track = FindNamed(score.tracks, TakeNameInParentheses());
            if (!track) Fail("a track can't stand here");
            ReadItems(&Reader::ReadTrackItem, *track);
            // Back to the global scope; otherwise the next global block would be bound to the
            // variables of this track.
            track = nullptr;
        } else if (keyword == "Effect") {
            ReadEffect();
        } else {
            ReadCommonItem(keyword, music);
        }
    }

    // Reads one keyword after another up to the closing brace, and the given method decides what
    // belongs in the block. A script that ends too early fails in TakeName, which finds no name
    // there.
    template <class Block>
    void ReadItems(void (Reader::*readItem)(const std::string&, Block&), Block& block) {
        Take("{");
        while (!Is("}"))
            (this->*readItem)(TakeName(), block);
        token.Next();
    }

    void ReadCommonItem(const std::string& keyword, MusicUpdatable& scope) {
        if (keyword == "Variable") {
            // The first reading has seen to it.
            Take("(");
            // Skips the name, the comma and the number; a minus sign is part of the number's
            // token.
            for (int i = 0; i < 3; ++i)
                token.Next();
            Take(")");
        } else if (keyword == "Initialise") {
            scope.initialise = TakeAssignments();
        } else if (keyword == "Update") {
            scope.update = TakeAssignments();
        } else if (keyword == "UpdateRate") {
            scope.updateRate = TakeNumberInParentheses();
        } else {
            Fail(keyword + " doesn't belong here");
        }
    }

    void ReadTrackItem(const std::string& keyword, MusicTrack& itsTrack) {
        if (keyword == "Volume") {
            itsTrack.initialVolume = TakeNumberInParentheses();
        } else if (keyword == "BeatLength") {
            itsTrack.initialBeatLength = TakeNumberInParentheses();
        } else if (keyword == "BarLength") {
            itsTrack.barLength = TakeNumberInParentheses();
        } else if (keyword == "FadeIn") {
            constexpr float shortest = 0.1f;
            const float length = TakeNumberInParentheses();
            // Start would leave out a fade of length 0, so a script that asks for 0 gets a tenth
            // of a second.
            itsTrack.fadeIn = length == 0 ? shortest : length;
        } else if (keyword == "FadeOut") {
            itsTrack.fadeOut = TakeNumberInParentheses();
        } else if (keyword == "LoopLayer" || keyword == "AleotoricLayer") {
            ReadLayer(FindNamed(itsTrack.layers, TakeNameInParentheses()));
        } else {
            ReadCommonItem(keyword, itsTrack);
        }
    }

    // Goes by the type of the object that was found, not by the keyword. Casting a null pointer
    // gives null, so an unknown name ends in the failure below.
    void ReadLayer(MusicLayer* itsLayer) {
        // Set before the items are read, because their assignments and operands look in this scope
        // first.
        layer = itsLayer;
        if (auto* const loop = dynamic_cast<MusicLoopLayer*>(itsLayer)) {
            ReadItems(&Reader::ReadLoopItem, *loop);
        } else if (auto* const chance = dynamic_cast<MusicAleotoricLayer*>(itsLayer)) {
            ReadItems(&Reader::ReadAleotoricItem, *chance);
        } else {
            Fail("there is no such layer");
        }
        layer = nullptr;
    }

    void ReadLayerItem(const std::string& keyword, MusicLayer& itsLayer) {
        if (keyword == "Volume") {
            itsLayer.volume = itsLayer.initialVolume = TakeNumberInParentheses();
        } else {
            ReadCommonItem(keyword, itsLayer);
        }
    }

    void ReadLoopItem(const std::string& keyword, MusicLoopLayer& loop) {
        if (keyword == "Pan") {
            loop.pan = loop.initialPan = TakeNumberInParentheses();
        } else if (keyword == "Rate") {
            loop.rate = TakeNumberInParentheses();
        } else if (keyword == "Wave") {
            loop.sample = TakeSample();
        } else {
            // Keywords pass from the special to the general: loop layer, layer, then the common
            // items, where an unknown one fails at last.
            ReadLayerItem(keyword, loop);
        }
    }

    void ReadAleotoricItem(const std::string& keyword, MusicAleotoricLayer& chance) {
        if (keyword == "Effect") {
            chance.effect = TakeEffect();
        } else if (keyword == "Interval") {
            chance.interval = chance.initialInterval = TakeNumberInParentheses();
        } else if (keyword == "BeatSynch") {
            chance.beatSynch = TakeNumberInParentheses();
        } else if (keyword == "Voice") {
            // The voice is filled in place. The reference holds, since no other voice is added
            // before this block is done.
            ReadItems(&Reader::ReadVoiceItem, chance.voices.emplace_back());
        } else {
            ReadLayerItem(keyword, chance);
        }
    }

    void ReadVoiceItem(const std::string& keyword, MusicVoice& voice) {
        if (keyword == "Update") {
            voice.update = TakeAssignments();
        } else if (keyword == "Effect") {
            voice.effect = TakeEffect();
        } else if (keyword == "Interval") {
            voice.interval = InParentheses(&Reader::TakeExpression);
        } else if (keyword == "Volume") {
            voice.volume = InParentheses(&Reader::TakeExpression);
        } else if (keyword == "Wave") {
            voice.sample = TakeSample();
        } else if (keyword == "Condition") {
            Take("(");
            const MusicExpression expression = TakeExpression();
            Take(",");
            const float minimum = TakeNumber();
            Take(",");
            voice.conditions.push_back({expression, minimum, TakeNumber()});
            Take(")");
        } else {
            Fail(keyword + " doesn't belong to a voice");
        }
    }

    // The samples lie in the file in the order in which the script first names them.
    std::int32_t TakeSample() {
        const std::string name = LowerCased(TakeNameInParentheses());
        const auto found = std::find(samples.begin(), samples.end(), name);
        // For a new name, found is the end, and the distance is the index that push_back gives it
        // next. Wave(Drum), Wave(Bass) and Wave(drum) become 0, 1 and 0. It is worked out before
        // push_back, which may make found invalid.
        const auto number = static_cast<std::int32_t>(found - samples.begin());
        if (found == samples.end()) samples.push_back(name);
        return number;
    }

    // ---- Effects --------------------------------------------------------------------------------

    void ReadEffect() {
        // A deque doesn't move its elements when it grows at the end, so the pointers from
        // TakeEffect stay valid while more effects are read.
        MusicEffect& effect = score.effects.emplace_back();
        effect.name = TakeNameInParentheses();
        ReadItems(&Reader::ReadEffectItem, effect);
    }

    void ReadEffectItem(const std::string& keyword, MusicEffect& effect) {
        if (keyword != "Stage") Fail("an effect has only stages");
        ReadItems(&Reader::ReadStageItem, effect.stages.emplace_back());
    }

    void ReadStageItem(const std::string& keyword, MusicEffect::Stage& stage) {
        if (keyword == "Pan") {
            stage.pan = InParentheses(&Reader::TakeRange);
        } else if (keyword == "Volume") {
            stage.volume = InParentheses(&Reader::TakeRange);
        } else if (keyword == "Delay" || keyword == "TempoDelay") {
            stage.delay = InParentheses(&Reader::TakeRange);
            // Both keywords write the same delay, so the last one in a stage counts, and this flag
            // tells its unit.
            stage.inBeats = keyword == "TempoDelay";
        } else {
            Fail(keyword + " doesn't belong to a stage");
        }
    }

    // A start and a width. A plain number has the width 0, and Random(2, 5) becomes the start 2
    // with the width 3.
    MusicRange TakeRange() {
        if (!Is("Random")) return {TakeNumber(), 0};
        token.Next();
        Take("(");
        const float start = TakeNumber();
        Take(",");
        const float end = TakeNumber();
        Take(")");
        return {start, end - start};
    }

    // Searches only the effects that were read so far. The second reading goes from top to bottom
    // once, so an effect must stand before the track that uses it. Fail doesn't return, so nothing
    // needs to follow it.
    const MusicEffect* TakeEffect() {
        const std::string name = TakeNameInParentheses();
        for (const MusicEffect& effect : score.effects) {
            if (EqualsIgnoringCase(effect.name, name)) return &effect;
        }
        Fail("no effect " + name + " stands above");
    }

    std::string_view source;
    MusicTokenizer token;
    MusicUpdatable& music;
    MusicScore& score;
    MusicTrack* track = nullptr;  // whose block is read
    MusicUpdatable* layer = nullptr;
    std::vector<std::string> samples;
};

}  // namespace

// The music must live as long as the score is played, because expressions in the tracks may point
// to its variables.
void ReadMusicScript(std::string_view script, MusicUpdatable& music, MusicScore& score) {
    Reader(script, music, score).Read();
}
