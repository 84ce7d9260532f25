// tools/sounds/sample_sounds.cpp
#include "tools/sounds/sample_sounds.h"

#include <filesystem>
#include <stdexcept>

#include "tools/sounds/sound_files.h"
#include "tools/source_files.h"
#include "tools/string_table_writer.h"
#include "tools/text_source.h"

namespace {

namespace fs = std::filesystem;

constexpr uint32_t kPositional = 0x1, kEitherView = 0x6, kInTurn = 0x10;

struct Voice {
    std::string prefix;
    float pitch;
};

struct Recipes {
    std::vector<SoundRecipe> sounds;
    std::vector<SoundRecipe> lines;
    std::vector<RecipeLine> sets;
    std::vector<Voice> voices;
};

// Of a sound's first line and of a set's layers: "lines" has both in one.
constexpr std::string_view kHeadWords[] = {"spoken", "unnumbered", "takes", "rate",   "drive", "echo",    "peak",
                                           "loop",   "near",       "far",   "volume", "pitch", "centred", "vary"};
constexpr std::string_view kPartWords[] = {"hz",     "low",  "high",  "band",  "glide", "q",    "waver", "at",
                                           "attack", "hold", "decay", "level", "beat",  "step", "times", "side"};

using SampleFiles = std::map<std::string, std::vector<std::string>>;  // the takes of each
using SamplePlaces = std::map<std::string, std::string>;              // the source of each

fs::path SourceOf(const GameFiles& game, const std::string& name) {
    return fs::path(game.source_folder) / "sounds" / name;
}

Recipes ReadRecipes(const fs::path& file) {
    Recipes recipes;
    std::vector<RecipeLine>* parts = nullptr;
    for (const RecipeLine& line : SplitRecipe(ReadPlainText(file), file)) {
        const std::string& keyword = line.Word(0);
        if (keyword == "sample" || keyword == "piece" || keyword == "lines") {
            std::vector<SoundRecipe>& recipes_of_kind = keyword == "lines" ? recipes.lines : recipes.sounds;
            parts = &recipes_of_kind.emplace_back(SoundRecipe{line}).parts;
            if (keyword != "lines") line.ExpectOnly(kHeadWords, 2);
        } else if (keyword == "set") {
            recipes.sets.push_back(line);
        } else if (keyword == "voice") {
            recipes.voices.push_back({line.Word(1), line.Number(2)});
        } else {
            if (!parts) line.Fail("a part before any sound");
            line.ExpectOnly(kPartWords, keyword == "speech" ? 2 : 1);
            parts->push_back(line);
        }
    }
    return recipes;
}

SoundRecipe Spoken(const SoundRecipe& lines, const std::string& sample, const std::string& text) {
    SoundRecipe recipe = lines;
    recipe.head.words.insert(recipe.head.words.begin(), {"sample", sample, "spoken", "unnumbered"});
    for (RecipeLine& part : recipe.parts) {
        if (part.Word(0) == "speech") part.words.insert(part.words.end(), {"words", text});
    }
    return recipe;
}

// "lines RAD_ ... by BM1 BM2": a sample for each such text of the radio and gesture menus, and its sets for these
// voices.
void AddSpokenLines(const GameFiles& game, const SoundRecipe& lines, Recipes& recipes) {
    const std::vector<std::string>& head = lines.head.words;
    const std::string& beginning = lines.head.Word(1);
    const auto by = std::ranges::find(head, "by");
    if (by == head.end() || by + 1 == head.end()) lines.head.Fail("nobody speaks these lines");

    std::map<std::string, std::string> samples;  // by text
    const std::string source = ReadPlainText(game.source_folder + "/packed/text/vmacros.strings");
    for (const StringGroup& group : ParseStringSource(source)) {
        for (const StringItem& item : group.items) {
            if (!item.name.starts_with(beginning)) continue;
            const std::string name = beginning + by[1] + '_' + std::to_string(samples.size() + 1);
            const auto [sample, is_new] = samples.try_emplace(item.text, name);
            if (is_new) recipes.sounds.push_back(Spoken(lines, name, item.text));
            RecipeLine set = {{"set"}, lines.head.number, lines.head.file};
            for (auto voice = by + 1; voice != head.end(); ++voice) set.words.push_back(*voice + '_' + item.name);
            set.words.insert(set.words.end(), {"=", sample->second});
            set.words.insert(set.words.end(), head.begin() + 2, by);
            recipes.sets.push_back(set);
        }
    }
}

SampleFiles AddSamples(const Recipes& recipes, std::map<std::string, Bytes>& archive, SamplePlaces& places) {
    SampleFiles files;
    for (const SoundRecipe& recipe : recipes.sounds) {
        const int rate = static_cast<int>(recipe.head.Value("rate", 22050));
        for (int take = 1; take <= recipe.head.Value("takes", 1); ++take) {
            const std::string number = recipe.head.Has("unnumbered") ? "" : std::to_string(take);
            const std::string file = recipe.head.Word(1) + number + ".wav";
            const auto place = places.emplace(file, archive.contains(file) ? "the archive" : recipe.head.file).first;
            if (archive.contains(file)) recipe.head.Fail(file + " is in " + place->second + " already");
            archive[file] = EncodeWave(Synthesise(recipe, rate, take), rate);
            files[recipe.head.Word(1)].push_back(file);
        }
    }
    return files;
}

// The pieces between "=" and each "+".
std::vector<RecipeLine> LayersOf(const RecipeLine& set) {
    std::vector<RecipeLine> layers;
    for (const std::string& word : set.words) {
        if (word == "=" || word == "+") {
            layers.push_back({{}, set.number, set.file});
        } else if (!layers.empty()) {
            layers.back().words.push_back(word);
        }
    }
    return layers;
}

SetPlan PlanOf(const RecipeLine& line, const SampleFiles& files) {
    const float vary = line.Value("vary", 0);
    SetPlan set = {.pitch = 1 - vary, .pitch_range = 2 * vary};
    for (const RecipeLine& layer : LayersOf(line)) {
        if (!files.contains(layer.Word(0))) line.Fail("no sample " + layer.Word(0));
        layer.ExpectOnly(kHeadWords, 1);
        set.layers.push_back({.files = files.at(layer.Word(0)),
                              .flags = kEitherView | kInTurn | (layer.Has("centred") ? 0 : kPositional),
                              .near_range = static_cast<int>(layer.Value("near", 0)),
                              .far_range = static_cast<int>(layer.Value("far", 60)),
                              .volume = static_cast<int>(layer.Value("volume", 255)),
                              .pitch = layer.Value("pitch", 1)});
        set.range = std::max(set.range, set.layers.back().far_range);
    }
    return set;
}

// A name that begins with "*" stands for one set in each voice.
void AddBank(const GameFiles& game, const fs::path& source, std::map<std::string, Bytes>& archive,
             SamplePlaces& places) {
    Recipes recipes = ReadRecipes(source);
    for (const SoundRecipe& lines : recipes.lines) AddSpokenLines(game, lines, recipes);
    const SampleFiles files = AddSamples(recipes, archive, places);
    std::vector<SetPlan> sets;
    for (const RecipeLine& line : recipes.sets) {
        for (size_t i = 1; line.Word(i) != "="; ++i) {
            const bool voiced = line.Word(i).starts_with('*');
            for (const Voice& voice : voiced ? recipes.voices : std::vector<Voice>{{"", 1}}) {
                sets.push_back(PlanOf(line, files));
                sets.back().name = voice.prefix + line.Word(i).substr(voiced);
                sets.back().pitch *= voice.pitch;
            }
        }
    }
    std::vector<std::string> all_takes;
    for (const auto& [sample, takes] : files) all_takes.insert(all_takes.end(), takes.begin(), takes.end());
    archive[source.stem().string() + ".lwf"] = EncodeSoundBank(sets, all_takes);
}

void AddMusic(GameFiles& game, const std::string& name, const std::string& file) {
    std::vector<MusicPiece> pieces;
    std::vector<std::string> names;
    for (const SoundRecipe& recipe : ReadRecipes(SourceOf(game, name + ".music")).sounds) {
        names.push_back(recipe.head.Word(1));
        pieces.push_back({names.back(), Synthesise(recipe, kMusicRate, 1, Hearing::kLeft),
                          Synthesise(recipe, kMusicRate, 2, Hearing::kRight)});
    }
    game.loose[file + ".SBF"] = EncodeMusicBank(pieces);
    const fs::path script = SourceOf(game, name + ".script");
    game.packed[file + ".BIN"] = AssembleMusicScript(script, ReadPlainText(script), names);
}

}  // namespace

void BuildSounds(GameFiles& game) {
    // The game's, the menus', and one for each mission in which somebody speaks.
    SamplePlaces places;
    for (const fs::path& bank : SourcesIn(game, "sounds", ".sounds")) AddBank(game, bank, game.packed, places);
    for (auto& [name, files] : game.expansions) {
        places.clear();
        for (const fs::path& bank : SourcesIn(game, "expansions/" + name, ".sounds"))
            AddBank(game, bank, files, places);
    }
    AddMusic(game, "game", "GAMEMUS");
    AddMusic(game, "menu", "MENUMUS");
}

Signal SynthesisePiece(const GameFiles& game, const std::string& file, const std::string& name, int rate) {
    for (const SoundRecipe& recipe : ReadRecipes(SourceOf(game, file)).sounds) {
        if (recipe.head.Word(1) == name) return Synthesise(recipe, rate, 1);
    }
    throw std::runtime_error(file + " has no piece " + name);
}
