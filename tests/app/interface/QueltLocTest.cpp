/*
 * Checks the texts of the interface in two ways. The Texts tests read the English and French
 * tables straight from the assets and compare them key by key, or hold each text against a pattern
 * of what must not occur. The Tables tests start the app and ask QueltLoc for finished texts, so
 * they cover the choice of language, number forms, device variants and what comes back for an
 * unknown key. Those that depend on a language set it first.
 */
#include <gtest/gtest.h>

#include <set>

#include "app/Start.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Text.h"
#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "base/data/Json.h"
#include "base/data/Settings.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::UI;

namespace {

struct Tables : testing::Test {
  Stage stage{StartQuelt};
};

// Merges all files of a language's folder into one map. emplace refuses a key that is there
// already, so a key in two files fails the test and keeps its first text. Values must be strings,
// or get throws.
std::map<std::string, std::string> ReadTables(const std::string& language) {
  std::map<std::string, std::string> all;
  std::string folder = Assets::Path("text/" + language);
  for (const std::string& file : Files::List(folder)) {
    auto tree = ReadJson(*Files::Read(folder + "/" + file));
    EXPECT_TRUE(tree) << file;
    for (const auto& [key, value] : tree->items()) {
      EXPECT_TRUE(all.emplace(key, value.get<std::string>()).second) << key << " stands twice in " << language;
    }
  }
  return all;
}

// Every text exists in both languages, with the same places to be filled.
TEST(Texts, AreWholeInBothLanguages) {
  auto english = ReadTables("en"), french = ReadTables("fr");
  static const Pattern place(R"(\{\d+[^}]*\})");
  // Gathers the places as a set, so their order and repetition don't matter: "{0} of {1}" matches
  // "{1} : {0}". Whatever stands after the number inside the braces does count.
  auto places = [](const std::string& text) {
    std::set<std::string> all;
    for (const auto& match : place.All(text)) all.insert(match.groups[0]);
    return all;
  };
  for (const auto& [key, text] : english) {
    ASSERT_TRUE(french.contains(key)) << key << " is missing in French";
    EXPECT_EQ(places(text), places(french[key])) << key;
    EXPECT_FALSE(text.empty() || french[key].empty()) << key;
  }
  for (const auto& [key, text] : french) EXPECT_TRUE(english.contains(key)) << key << " is missing in English";
}

// "1 points": whatever counts things has a text for one of them, or says its number last ("Found: 1 of 4").
TEST(Texts, HaveAFormForOne) {
  // Finds a place {0} directly before a plural noun. "{0} points" is caught, while "Found: {0} of
  // {1}" is not.
  static const Pattern counted(
      R"(\{0\} (points|pages|places|answers|réponses|questions|objects|objets|items|éléments|people|personnes|)"
      R"(scenes|scènes|spaces|espaces|files|fichiers|folders|dossiers|clues|indices|photos|changes|modifications|)"
      R"(documents|motions|mouvements|tasks|tâches|steps|étapes|learners|apprenants|events|événements|tries|essais|)"
      R"(seconds|secondes|minutes|invitations)\b)");
  // Always more than one.
  const std::set<std::string> fine{"characters.voice.uploadTooLong",
                                   "quiz.options.revealAfter.n",
                                   "admin.people",
                                   "invites.error.slowDown",
                                   "invites.catchUp",
                                   "friends.catchUp",
                                   "scene.revert.body",
                                   "scene.changes.auto",
                                   "anim.upload.doneMany",
                                   "inspector.many",
                                   "world.joined.many",
                                   "world.left.many"};
  const auto texts = ReadTables("en"), translated = ReadTables("fr");
  for (const auto& [key, text] : texts) {
    // The ending ".many" has five characters, so "a.many" is excused by "a.one". A key "b" without
    // that ending is excused by "b.one".
    const std::string stem = key.ends_with(".many") ? key.substr(0, key.size() - 5) : key;
    if (key.ends_with(".one") || fine.contains(key) || texts.contains(stem + ".one")) continue;
    EXPECT_TRUE(counted.All(text).empty()) << key << " has no text for one: " << text;
    EXPECT_TRUE(counted.All(translated.at(key)).empty()) << key << " has no text for one: " << translated.at(key);
  }
}

// French puts a space before ; : ! ? and one that never breaks inside « » and before %.
TEST(Texts, AreSetAsTheFrenchSetThem) {
  // Each alternative is one mistake: straight quotes, « or » without the unbreaking space inside,
  // and ; ! ? without a plain space before. A colon counts only before a space or the end, so
  // "12:30" passes. The last finds a place with % right behind it.
  static const Pattern wrong(R"(['"]|«[^\u00A0]|[^\u00A0]»|[^ ][;!?]|[^ ]:( |$)|\}%)");
  const std::string separated = "toolbox.alike";  // nobody reads it
  for (const auto& [key, text] : ReadTables("fr"))
    EXPECT_TRUE(key == separated || wrong.All(text).empty()) << key << ": " << text;
}

TEST_F(Tables, OnePointIsNoPoints) {
  QueltLoc::SetLanguage("en");
  EXPECT_EQ(QueltLoc::Get("quiz.play.points", {1}), "1 point");
  // A number that comes as text must choose the form for one as well, while 1.5 must not.
  EXPECT_EQ(QueltLoc::Get("quiz.play.points", {"1"}), "1 point");
  EXPECT_EQ(QueltLoc::Get("quiz.play.points", {1.5}), "1.5 points");
}

TEST_F(Tables, WriteNumbersAsTheirReadersDo) {
  QueltLoc::SetLanguage("fr");
  EXPECT_TRUE(QueltLoc::Get("download.progress", {1, 12, 0.0f}).ends_with("0,00\u00A0%"));
  // GetIn writes in the language it is given, so the point returns although French is still set.
  EXPECT_TRUE(QueltLoc::GetIn("en", "download.progress", {1, 12, 32.84}).ends_with("32.84%"));
}

TEST_F(Tables, SpeakOfFingersOnPhonesAndOfTriggersInHeadsets) {
  // Read before there is a DeviceManager, so that the phone's text has something to differ from.
  const std::string mouse = QueltLoc::Get("viewer.hint");
  auto& device = stage.Add("Device").Add<DeviceManager>();
  device.myDevice = DeviceManager::VR;
  EXPECT_EQ(QueltLoc::Get("worlds.card.tip"), QueltLoc::Get("worlds.card.tip.headset"));
  device.myDevice = DeviceManager::MOBILE;
  EXPECT_NE(QueltLoc::Get("viewer.hint"), mouse);
  EXPECT_EQ(QueltLoc::Get("viewer.hint"), QueltLoc::Get("viewer.hint.phone"));
}

// French counts nothing as one thing, but must not say "1" or "a" then.
TEST_F(Tables, CountNothing) {
  QueltLoc::SetLanguage("fr");
  // The first text uses its singular for 0, but the second may not, as its singular is "Une
  // réponse" and holds no number.
  EXPECT_EQ(QueltLoc::Plural("players.picker.slotsOpen", 0, {0}), "0 personne");
  EXPECT_EQ(QueltLoc::Plural("quiz.results.answers", 0, {0}), "0 réponses");
  EXPECT_EQ(QueltLoc::Plural("quiz.results.answers", 1, {1}), "Une réponse");
}

TEST_F(Tables, SpeakTheLanguageThatWasChosen) {
  struct Listener : Object {
    int told = 0;
    void Hear() { ++told; }
  };
  auto listener = Make<Listener>();
  // Set before listening, so that the next call changes nothing and must tell nobody.
  QueltLoc::SetLanguage("en");
  QueltLoc::Changed().Listen(listener.Get(), &Listener::Hear);
  QueltLoc::SetLanguage("en");
  EXPECT_EQ(listener->told, 0);
  // Spaces around the name are dropped, and a default name is recognised in French even while
  // English is set.
  EXPECT_EQ(QueltDefaultNames::Show(" Sphère "), "Sphere");
  QueltLoc::SetLanguage("fr");
  EXPECT_EQ(listener->told, 1);
  EXPECT_EQ(Settings::Text("QUELT.Language"), "fr");
  EXPECT_EQ(QueltLoc::Get("objects.default.sphere"), "Sphère");
  EXPECT_EQ(QueltLoc::GetIn("en", "objects.default.sphere"), "Sphere");
  // A name that is no default must stay as its owner wrote it.
  EXPECT_EQ(QueltDefaultNames::Show("My sphere"), "My sphere");
  EXPECT_EQ(QueltDefaultNames::Show("Light switch"), "Interrupteur") << "of the catalogue";
  EXPECT_EQ(QueltDefaultNames::Show("Shelf"), "Étagère") << "of a ready-made activity";
  EXPECT_EQ(QueltLoc::Get("no.such.key"), "no.such.key");
  // An unknown key comes back as it is, and its places are not filled even when there are
  // arguments.
  EXPECT_EQ(QueltLoc::Get("no.{1}", {"x"}), "no.{1}");
  // French was set just before, so "Sphere" shows that English steps in and not the last language.
  QueltLoc::SetLanguage("de");  // a language of which there is no table
  EXPECT_EQ(QueltLoc::Get("objects.default.sphere"), "Sphere");
}

}  // namespace
