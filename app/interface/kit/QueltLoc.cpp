/*
 * Finds the words for a key in the current language, else in the fallback language, else gives
 * back the key itself. Tables are read from the language's folder at the first lookup and kept
 * until Reload. The language, the tables and the change event are shared by all calls in a run;
 * SetLanguage and Reload first bring that state up to date and then tell the listeners. On top of
 * the lookup stand variants by device, singular forms, filled-in arguments and the way back from
 * shown words to their key or translation.
 */
#include "app/interface/kit/QueltLoc.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>

#include "app/interface/kit/InEveryLanguage.h"
#include "app/interface/kit/InLanguage.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "base/data/Json.h"
#include "base/data/Settings.h"
#include "engine/scene/System.h"

namespace Quelt::UI {

namespace {

// With is_transparent and equal_to<> the tables can be searched by string_view, without a new
// string for each lookup.
struct Hash {
  using is_transparent = void;
  size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};
using Table = std::unordered_map<std::string, std::string, Hash, std::equal_to<>>;

struct State {
  std::unordered_map<std::string, Table, Hash, std::equal_to<>> loaded;
  // Holds "language:key", so a text missing in two languages is reported once for each.
  std::set<std::string> reportedMissing;
  std::string language;
  Event<> changed;
};
PerRun<State> state;

void ReadInto(Table& table, std::string_view code, const std::string& path) {
  auto text = Files::Read(path);
  // A file that can't be read counts as an empty object and adds nothing. The error below is for
  // content that is broken or no object.
  auto tree = ReadJson(text.value_or("{}"));
  if (!tree || !tree->is_object()) {
    Log::Error("[QueltLoc] " + std::string(code) + ".json could not be read: " + path + ": " +
               (tree ? "it is no object" : tree.why));
    return;
  }
  for (const auto& [key, value] : tree->items()) {
    // Files of one language share a table, so a key in a later file replaces the earlier one.
    // Values that aren't strings are passed over.
    if (value.is_string()) table[key] = value.get<std::string>();
  }
}

const Table& TableOf(std::string_view code) {
  auto found = state->loaded.find(code);
  if (found != state->loaded.end()) return found->second;
  // The entry is made before anything is read, so a language without files gets an empty table and
  // is warned about once, not at each lookup. Adding further languages doesn't move this table, so
  // references to it hold until Reload clears them.
  Table& table = state->loaded[std::string(code)];
  std::string folder = Assets::Path("text/" + std::string(code));
  std::vector<std::string> files =
      code.find('/') == std::string_view::npos ? Files::List(folder) : std::vector<std::string>();
  if (files.empty()) {
    Log::Warning("[QueltLoc] No language file at Resources/QUELT/Localization/" + std::string(code));
  }
  for (const std::string& file : files) ReadInto(table, code, folder + "/" + file);
  return table;
}

// The pointer leads into the loaded table and is good only until the next Reload.
const std::string* Find(std::string_view code, std::string_view key) {
  if (code.empty()) return nullptr;
  const Table& table = TableOf(code);
  auto found = table.find(key);
  return found == table.end() ? nullptr : &found->second;
}

// What the words have where the text says "{0}"; empty: they are all of the text. None: they say something else.
std::optional<std::string_view> FillingOf(std::string_view words, std::string_view text) {
  constexpr std::string_view Gap = "{0}";
  constexpr size_t Least = 4;  // of the text itself: signs around a gap would fit anything
  const size_t gap = text.find(Gap);
  if (gap == text.npos) return words == text ? std::optional(std::string_view()) : std::nullopt;
  const std::string_view before = text.substr(0, gap), after = text.substr(gap + Gap.size());
  const size_t fixed = before.size() + after.size();
  // The words must be longer than the fixed part. That keeps the beginning and the end from
  // overlapping, and a filling from being empty, which stands for a full match without a gap.
  if (fixed < Least || words.size() <= fixed || !words.starts_with(before) || !words.ends_with(after))
    return std::nullopt;
  // For the text "{0} people" and the words "12 people" the gap is at 0 and the fixed part has 7
  // letters, so 9 - 7 = 2 letters are left: "12".
  return words.substr(gap, words.size() - fixed);
}

}  // namespace

// Tells whether words in one language and words in another can come from the same key. What fills
// their gaps must be equal, like a number, or be such a pair itself. Each filling is shorter than
// the words around it, and empty words end the search, so the recursion stops.
bool IsOneText(std::string_view language, std::string_view words, std::string_view other, std::string_view itsWords) {
  if (words.empty() || itsWords.empty()) return false;
  return std::ranges::any_of(TableOf(language), [&](const auto& one) {
    const auto filling = FillingOf(words, one.second);
    const std::string* text = filling ? Find(other, one.first) : nullptr;
    const auto itsFilling = text ? FillingOf(itsWords, *text) : std::nullopt;
    return itsFilling && (*filling == *itsFilling || IsOneText(language, *filling, other, *itsFilling));
  });
}

const std::string& QueltLoc::Language() {
  std::string& language = state->language;
  if (language.empty()) {
    language = Settings::Text(PrefKey);
    // The guess from the system isn't saved, so it is made anew in each run until somebody chooses
    // a language.
    if (language.empty()) language = System::Language() == "fr" ? "fr" : "en";
  }
  return language;
}

// Switches the language for as long as the object lives, without saving it or telling listeners.
// The old one is read through Language(), which settles it first, so what is put back is never
// empty. Nested ones must end in reverse order, as they do in scopes.
InLanguage::InLanguage(std::string_view code) : before_(QueltLoc::Language()) { state->language = code; }
InLanguage::~InLanguage() { state->language = before_; }

void QueltLoc::SetLanguage(std::string_view code) {
  if (code.empty() || code == state->language) return;
  state->language = code;
  Settings::SetText(PrefKey, code);
  Settings::Save();
  // Comes last, because listeners fetch their texts again right away and must find the new
  // language.
  state->changed();
}

std::string QueltLoc::Get(std::string_view key) {
  if (key.empty()) return "";
  const std::string& language = Language();
  // Away from the desktop a variant of the key goes first: on a phone "menu.start" is tried as
  // "menu.start.phone". A simulated headset tries ".played" before that. Variants are looked for
  // in the current language only, and without one the plain key is used.
  if (!DeviceManager::IsDesktop()) {
    const auto of = [&](const char* device) { return Find(language, std::string(key) + device); };
    const std::string* text = DeviceManager::Instance->IsSimulatedHeadset ? of(".played") : nullptr;
    if (!text) text = of(DeviceManager::IsMobile() ? ".phone" : ".headset");
    if (text) return *text;
  }
  const std::string* text = Find(language, key);
  if (!text && language != FallbackLanguage) text = Find(FallbackLanguage, key);
  if (text) return *text;
  // The insertion succeeds only the first time, which keeps a text that is fetched again and again
  // from filling the log.
  if (state->reportedMissing.insert(language + ":" + std::string(key)).second) {
    Log::Warning("[QueltLoc] No translation for '" + std::string(key) + "' in " + language + ".");
  }
  return std::string(key);
}

std::string QueltLoc::Get(std::string_view key, const Arguments& arguments) {
  if (arguments.empty()) return Get(key);
  // Callers that don't ask for a plural may count all the same, also with numbers that are text already.
  const bool single = arguments[0].Text("", {}) == "1" && Exists(std::string(key) + ".one");
  return Numbers::Fill(Get(single ? std::string(key) + ".one" : key), arguments, QueltNumbers::Shown());
}

// Leaves the current language alone. Unlike Get, it knows no variants by device and logs nothing
// when a key is missing; numbers are written as the given language does.
std::string QueltLoc::GetIn(std::string_view code, std::string_view key, const Arguments& arguments) {
  if (key.empty()) return "";
  const std::string* text = Find(code, key);
  if (!text) text = Find(FallbackLanguage, key);
  std::string found = text ? *text : std::string(key);
  return arguments.empty() ? found : Numbers::Fill(found, arguments, QueltNumbers::ShownIn(code));
}

std::string QueltLoc::Plural(std::string_view key, int count, const Arguments& arguments) {
  return Get(PluralKey(key, count), arguments);
}

// French counts nothing as one thing, English as several. "1 person" would be wrong for nothing, "{0} person" isn't.
std::string QueltLoc::PluralKey(std::string_view key, int count) {
  std::string one = std::string(key) + ".one";
  const std::string* forNothing = count == 0 && Language() == "fr" ? Find("fr", one) : nullptr;
  const bool single = count == 1 || (forNothing && forNothing->find("{0}") != std::string::npos);
  // Without a singular text the plain key is kept, so callers can count with keys that have one
  // form only.
  return single && Exists(one) ? one : std::string(key);
}

// Also true if only the fallback language has the key, while Has asks the current language alone.
// Neither looks at device variants.
bool QueltLoc::Exists(std::string_view key) { return Has(key) || (!key.empty() && Find(FallbackLanguage, key)); }
bool QueltLoc::Has(std::string_view key) { return !key.empty() && Find(Language(), key); }

bool QueltLoc::IsAnyTranslationOf(std::string_view key, std::string_view text) {
  if (key.empty() || text.empty()) return false;
  // Only the given text is trimmed; the translation has to match it exactly, case included.
  std::string wanted = Text::Trim(text);
  return std::any_of(Available.begin(), Available.end(), [&](const LanguageOption& option) {
    const std::string* found = Find(option.code, key);
    return found && *found == wanted;
  });
}

void QueltLoc::Reload() {
  state->loaded.clear();
  state->reportedMissing.clear();
  // The tables are empty by now, so each listener that asks for a text has them read afresh.
  state->changed();
}

Event<>& QueltLoc::Changed() { return state->changed; }

// What comes from the catalogue, or with a ready-made activity, keeps the name that it had for whoever placed it.
std::string QueltDefaultNames::Show(std::string_view saved) {
  using Names = std::map<std::string, std::string, std::less<>>;
  // Built at the first call and kept until the program ends. Reload doesn't renew it.
  static const std::pair<Names, Names> catalogue = [] {
    std::pair<Names, Names> names;  // English to French, and back
    const auto add = [&](const std::string& english, const std::string& french) {
      // The first pair wins in each direction. If two English names share a French one, the way
      // back leads to the English name that was added first, and the catalogue files come before
      // the activities.
      names.first.emplace(english, french);
      names.second.emplace(french, english);
    };
    for (const char* file : {"catalogue/fr.json", "lessons/events.fr.json"}) {
      const Json french = ReadJson(Assets::Read(file).value_or("")).OrDefault();
      for (const auto& [english, text] : french.items()) add(english, text.get<std::string>());
    }
    for (const std::string& file : Files::List(Assets::Path("activities"))) {
      const Json activity = ReadJson(Assets::Read("activities/" + file).value_or("")).OrDefault();
      for (const Json& thing : PartOf(activity, "things")) {
        const Json& name = PartOf(thing, "name");
        if (!name.is_null()) add(TextOf(name, "en"), TextOf(name, "fr"));
      }
    }
    return names;
  }();
  // Names with a key come first, since these can go from any available language to the current
  // one. The catalogue knows only English and French.
  for (std::string_view key : Keys) {
    if (QueltLoc::IsAnyTranslationOf(key, saved)) return QueltLoc::Get(key);
  }
  constexpr std::string_view Arrival = "paths.kind.spawn";  // the place that each new space has
  if (QueltLoc::IsAnyTranslationOf(Arrival, saved)) return QueltLoc::Get(Arrival);
  // In French a saved English name is looked up, in any other language a saved French one. A name
  // already in the right language is usually not found and comes back as it was saved, spaces
  // included.
  const Names& names = QueltLoc::Language() == "fr" ? catalogue.first : catalogue.second;
  const auto found = names.find(Text::Trim(saved));
  return found == names.end() ? std::string(saved) : found->second;
}

}  // namespace Quelt::UI
