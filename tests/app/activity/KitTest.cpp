// What learners find and note, and the tools that they do it with.
#include "app/activity/cards/InfoCard.h"
#include "app/activity/cards/QueltInfo.h"
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/kit/KitCalculator.h"
#include "app/activity/kit/KitCamera.h"
#include "app/activity/kit/KitNotebook.h"
#include "app/activity/kit/KitScanner.h"
#include "app/activity/kit/KitSettingsPanel.h"
#include "app/activity/kit/KitWindow.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/kit/Sum.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleDesk.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/places/CloseViewBack.h"
#include "base/Text.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Screen.h"
#include "engine/scene/Waits.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/LearnersTest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Opens a scene whose kit is described by each test in JSON, with one lamp whose card holds the
// clue "lamp". The helpers find that clue as a learner does, and send messages to this player in a
// guest's name.
struct InvestigationKit : LearnersTest {
  // `more` stands before "kit" in the players block, and a comma follows it, so it must hold at
  // least one entry and end without a comma. The default gives
  // {"players":{"roles":[],"teams":[],"kit":…}}.
  void Open(const std::string& kit, const std::string& more = R"("roles":[],"teams":[])") {
    TP level = Level();
    level.Textes[0].properties = R"({"players":{)" + more + R"(,"kit":)" + kit + "}}";
    level.Lumieres[0].properties =
        R"({"info":{"title":{"en":"Lamp"},"text":{"en":"It was lit."},"clue":{"id":"lamp","title":{"en":"The lamp"}}}})";
    Enter();
    Furnish(level);
    // A loaded scene alone isn't enough: the tests ask for the kit's settings right away.
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && KitSettings::Now(); }));
  }
  // Reading the card is what finds the clue. It takes the first card present, so the scene must be
  // open; calling it again opens the same card again.
  static void FindLamp() { QueltInfo::Present().front()->Open(); }
  // Goes directly to this player as the guest's own message, so that the receiver can judge who
  // sent it. CatchUp() lets it arrive before the test looks.
  void Tell(Guest& guest, const char* kind, const std::string& what) {
    guest.client->post.RaiseTo(Net::Me()->actor, 71, RoomList{kind, what});
    CatchUp();
  }
};

// A clue in a document that this device reads only when it has to.
struct UnreadClue final : IClueSource {
  // Until Load() sets this, Clues() returns an empty list, as if the clue "deed" didn't exist.
  bool read = false;
  std::vector<SceneClue> Clues(const ClueScope&) const override {
    SceneClue clue;
    clue.def.id = "deed";
    clue.def.category = "proof";
    return read ? std::vector{clue} : std::vector<SceneClue>();
  }
  // Takes three frames on purpose, so that a test can act between asking for the clue and knowing
  // it. `self` is checked after the wait, before anything is written.
  Task<> Load(ClueScope) override {
    const Ref<UnreadClue> self(this);
    for (int i = 0; i < 3; ++i) co_await NextFrame();
    if (self) self->read = true;
  }
};

}  // namespace

TEST_F(InvestigationKit, AClueIsFoundOnceAndIsThereAgainNextTime) {
  Open(R"({"tools":["notebook"],"keep":true})");
  std::vector<std::string> added;
  // Collects the event's ids, not the state of the notebook: a clue announced twice would show
  // here even if the book held it once.
  QueltKit::ClueAdded->Listen(Action<const std::string&>([&](const std::string& clue) { added.push_back(clue); }));
  FindLamp();
  FindLamp();
  EXPECT_EQ(added, std::vector<std::string>{"lamp"});
  EXPECT_EQ(QueltKit::Book().clues[0].source, "Read on Lamp");
  // The other players learn what one has found from this entry in the player's info, so it must
  // follow the book.
  EXPECT_EQ(Net::Info(Net::Me(), QueltKit::CluesKey), "lamp");
  QueltKit::SetNote("lamp", "Who lit it?");
  Multiplayer::Client().Leave();                                             // in a hurry
  ASSERT_TRUE(Until([&] { return !maker && QueltKit::Book().IsEmpty(); }));  // the program goes home
  // The same settings as before with "keep" on: clue and note have to come from what was stored,
  // since the book was empty a line earlier.
  Open(R"({"tools":["notebook"],"keep":true})");
  EXPECT_TRUE(
      Until([&] { return QueltKit::Has(nullptr, "lamp") && QueltKit::Book().NoteOn("lamp") == "Who lit it?"; }));
}

// Turning `keep` on in the middle of a session moves the player to another notebook. Both a note
// on a clue and a free note have to come along.
TEST_F(InvestigationKit, WhatOneWroteGoesOnInOnesNextNotebook) {
  Open(R"({"tools":["notebook"]})");
  FindLamp();
  QueltKit::SetNote("lamp", "Who lit it?");
  // The id that the new note received is kept, since the note is looked for by it in the next
  // book.
  const std::string own = QueltKit::WriteNote("", "Ask the keeper").id;
  auto settings = KitSettings::Edit();
  settings->keep = true;
  KitSettings::Save(settings);
  ASSERT_TRUE(Until([] { return KitSettings::Now()->keep; }));
  // Gives the next notebook time to be read: it must not replace what was brought along.
  stage.Run(0.5);
  EXPECT_EQ(QueltKit::Book().NoteOn("lamp"), "Who lit it?");
  EXPECT_TRUE(std::ranges::count(QueltKit::Book().notes, own, &NoteText::id));
}

// Two ways to begin anew are tried in turn: a new session, and a new start for one player within
// the same session. After each, the clue must be gone and count as a new find.
TEST_F(InvestigationKit, WhoeverBeginsAnewFindsEverythingAnew) {
  Open(R"({"tools":["notebook"]})");
  int found = 0;
  QueltKit::ClueAdded->Listen(Action<const std::string&>([&](const std::string&) { ++found; }));
  // Closes the card as well, so that the next call opens it afresh. The result is the total of
  // finds in this test, hence 1, 2 and 3 below.
  const auto find = [&] {
    FindLamp();
    InfoCard::Close();
    CatchUp();
    return found;
  };
  // Both places are asked, the player's own book and what others see in the player's info. One
  // alone could be cleared while the other still names the clue.
  const auto lostIt = [] {
    return !QueltKit::Has(nullptr, "lamp") && Net::Info(Net::Me(), QueltKit::CluesKey).empty();
  };
  ASSERT_TRUE(Until([] { return !QueltSessions::Current().empty(); }));
  EXPECT_EQ(find(), 1);
  const std::string first = QueltSessions::Current();
  QueltScore::EndSession(false);
  // Between two sessions the name may be empty for a while, so a different name isn't enough:
  // there has to be one.
  ASSERT_TRUE(Until([&] { return !QueltSessions::Current().empty() && QueltSessions::Current() != first; }));
  stage.Run(2);  // its notebook is read
  EXPECT_TRUE(lostIt()) << "in the next session";
  EXPECT_EQ(find(), 2);
  NotePhoto photo = QueltKit::NewPhoto();
  photo.subjects = {"object:31"};
  QueltKit::AddPhoto(KitNotebook::PlaceNow(), photo, "a picture");
  EXPECT_EQ(QueltKit::PhotosOf("object:31"), 1);
  // The session stays the same here, so its name can't tell that something began anew. Clues and
  // photos have to be cleared all the same.
  NewSession::For(*Net::Me());
  EXPECT_TRUE(Until(lostIt)) << "in the same session, once more";
  EXPECT_EQ(QueltKit::PhotosOf("object:31"), 0);
  stage.Run(2);
  EXPECT_EQ(find(), 3);
}

// The notebook belongs to a team here, so more than the player's own book has to be emptied when a
// maker starts another trial.
TEST_F(InvestigationKit, AMakersNextTrialHasNoCluesOfTheLast) {
  PlainWorld::LetWrite(backend.service, 42, "tester");
  Open(R"({"tools":["notebook"],"notebook":"team"})", R"("roles":[],"teams":[{"id":"red"}])");
  QueltPlayers::Assign(Net::Me(), std::nullopt, "red", false);
  ASSERT_TRUE(Until([] { return QueltPlayers::TeamOf() == "red" && !QueltSessions::Current().empty(); }));
  // A clue found before the notebook has been read could be mixed up with the reading, so the test
  // waits for it.
  stage.Run(2);  // the notebook is read
  FindLamp();
  InfoCard::Close();
  CatchUp();
  ASSERT_TRUE(QueltKit::Has(nullptr, "lamp"));
  NewSession::ForTrial();
  EXPECT_TRUE(Until([] { return !QueltKit::Has(nullptr, "lamp"); }));
  // Asked a second time after two seconds: a late reading of the team's notebook must not bring
  // the old clue back.
  stage.Run(2);
  CatchUp();
  EXPECT_FALSE(QueltKit::Has(nullptr, "lamp"));
}

// Sends the same messages once from the other team and once from a teammate. What decides is who
// sends them, not what they say.
TEST_F(InvestigationKit, OnlyHostsScriptsAndTeammatesGiveAndTake) {
  Open(R"({"tools":["notebook","camera"],"notebook":"team"})",
       R"("roles":[],"teams":[{"id":"red"},{"id":"blue"}],"assign":{"teams":"auto"})");
  Guest &mate = Come("lena"), &other = Come("ben");
  // Two in red and one in blue, placed by hand, because the scene shares out its teams by itself
  // and might do so differently.
  QueltPlayers::Assign(Net::Me(), std::nullopt, "red", false);
  QueltPlayers::Assign(Net::Find(mate.actor()), std::nullopt, "red", false);
  QueltPlayers::Assign(Net::Find(other.actor()), std::nullopt, "blue", false);
  ASSERT_TRUE(Until([&] { return QueltPlayers::TeamOf(Net::Find(other.actor())) == "blue"; }));
  std::vector<std::string> paid;
  ScoreEvents::Happened->Listen(
      Action<const ScoreHappened&, RoomPlayer*>([&](const ScoreHappened& happened, RoomPlayer*) {
        // An event can be meant for badges alone; those are left out, so the list holds only what
        // earns points.
        if (!happened.forBadges) paid.push_back(happened.target);
      }));
  // Names this player's own notebook as the owner. The text is thus right in itself, and a guest
  // from the other team must still be turned away.
  const std::string found = R"({"owner":")" + QueltKit::Owner() +
                            R"(","add":{"clues":[{"id":"key","at":"2026-01-01T10:00:00Z","title":"Key"}]}})";
  Tell(other, "kit.team", found);
  EXPECT_FALSE(QueltKit::Has(nullptr, "key"));
  Tell(mate, "kit.team", found);
  EXPECT_TRUE(QueltKit::Has(nullptr, "key"));
  // Taking is tried as well as giving: neither the clue nor the camera may go because somebody of
  // the other team says so.
  Tell(other, "kit.clue", R"({"id":"key","gone":true})");
  Tell(other, "kit.tool", R"({"tool":"camera","on":false})");
  EXPECT_TRUE(QueltKit::Has(nullptr, "key"));
  EXPECT_TRUE(QueltKit::HasTool("camera"));

  // The other team's finds stay there; one's own come along.
  FindLamp();
  EXPECT_EQ(paid, std::vector<std::string>{"lamp"}) << "a clue earns points for who found it alone";
  // "key" came from a teammate and stays with red, while "lamp" was this player's own find and
  // follows to blue.
  QueltPlayers::Assign(Net::Me(), std::nullopt, "blue", false);
  ASSERT_TRUE(Until([&] { return QueltPlayers::TeamOf() == "blue" && !QueltKit::Has(nullptr, "key"); }));
  EXPECT_TRUE(QueltKit::Has(nullptr, "lamp"));
}

// The category has two clues, "key" from the settings and "deed" from the source that hasn't been
// read. With "key" alone it looks complete until "deed" is known, and must not be reported then.
TEST_F(InvestigationKit, ACategoryIsOnlyCompleteWithCluesThatWereNotReadYet) {
  QueltClues::Register(Make<UnreadClue>());
  Open(R"({"tools":["notebook"],"categories":[{"id":"proof"}],"clues":[{"id":"key","category":"proof"}]})");
  TestPage page;
  const Variable& complete = page.Add("complete", VariableType::Int);
  // Adds 1 each time instead of setting a value, so that a category reported twice would show as
  // 2.
  page.Run({Script("trigger_kit_category", {{"category", "proof"}},
                   {Block("variables_change_variable", {{"variable", "complete"}, {"amount", 1}})})});
  CatchUp();
  QueltKit::AddClue("key", {Net::Me()});
  CatchUp();
  ASSERT_TRUE(QueltKit::Has(nullptr, "key"));
  EXPECT_EQ(complete.Int(), 0);
  // Now both are found. It takes until the source has been read, so the result is waited for.
  QueltKit::AddClue("deed", {Net::Me()});
  EXPECT_TRUE(Until([&] { return complete.Int() == 1; }, 5));
}

TEST_F(InvestigationKit, WhatIsGivenAndTakenAgainIsGone) {
  QueltClues::Register(Make<UnreadClue>());
  Open(R"({"tools":["notebook"]})");
  // Both calls come before the three frames of Load() have passed. The removal must therefore also
  // cancel a find that is still waiting to be looked up.
  QueltKit::AddClue("deed", {Net::Me()});
  QueltKit::RemoveClue("deed", {Net::Me()});
  // Long enough for the reading to end: a waiting find that had been forgotten would turn up now.
  stage.Run(0.5);
  CatchUp();
  EXPECT_FALSE(QueltKit::Has(nullptr, "deed"));
  // The clue is known by now, and having been taken once doesn't keep it from being given again.
  QueltKit::AddClue("deed", {Net::Me()});
  CatchUp();
  EXPECT_TRUE(QueltKit::Has(nullptr, "deed"));
}

// One changes teams while a photo is still being made: it belongs to the team for which it was taken. And several clues
// that a teammate sends at once complete their category once.
TEST_F(InvestigationKit, WhatComesLateGoesWhereItBelongs) {
  Open(R"({"tools":["notebook","camera"],"notebook":"team","categories":[{"id":"proof"}],
           "clues":[{"id":"key","category":"proof"},{"id":"knife","category":"proof"}]})",
       R"("roles":[],"teams":[{"id":"red"},{"id":"blue"}],"assign":{"teams":"auto"})");
  Guest& mate = Come("lena");
  for (RoomPlayer* player : {Net::Me(), Net::Find(mate.actor())})
    QueltPlayers::Assign(player, std::nullopt, "red", false);
  ASSERT_TRUE(Until([&] { return QueltPlayers::TeamOf(Net::Find(mate.actor())) == "red"; }));
  TestPage page;
  const Variable& complete = page.Add("complete", VariableType::Int);
  page.Run({Script("trigger_kit_category", {{"category", "any"}},
                   {Block("variables_change_variable", {{"variable", "complete"}, {"amount", 1}})})});
  CatchUp();
  // Both clues of the category arrive in one message. If each were checked for itself after both
  // had been added, the script would run twice and count 2.
  Tell(mate, "kit.team", R"({"owner":"team-red","add":{"clues":[{"id":"key","at":"2026-01-01T10:00:00Z"},
                             {"id":"knife","at":"2026-01-01T10:00:01Z"}]}})");
  CatchUp();
  EXPECT_EQ(complete.Int(), 1);

  // Reads red's notebook from the service and not from this device's own copy. It has no value
  // when the service gives no book, which the callers have to allow for.
  const auto ofRed = [&] {
    Task<std::optional<Notebook>> book = KitNotebook::Read("team-red");
    Until([&] { return book.Done(); });
    return book.Result();
  };
  ASSERT_TRUE(Until([&] { return ofRed().has_value(); })) << "the service doesn't know yet who was in that team";
  // Place and photo are taken while the player is still in red; the picture follows only after the
  // change to blue. The place handed to AddPhoto decides, not the team at that time.
  const KitNotebook::Place red = KitNotebook::PlaceNow();
  const NotePhoto photo = QueltKit::NewPhoto();
  QueltPlayers::Assign(Net::Me(), std::nullopt, "blue", false);
  ASSERT_TRUE(Until([] { return QueltPlayers::TeamOf() == "blue"; }));
  QueltKit::AddPhoto(red, photo, "\xFF\xD8\xFF\xE0 a picture");
  // The book of now is blue's, and the photo must not appear in it for even a moment.
  EXPECT_TRUE(QueltKit::Book().photos.empty());
  QueltPlayers::Assign(Net::Me(), std::nullopt, "red", false);  // only who is in a team reads its notebook
  EXPECT_TRUE(Until([&] {
    const std::optional<Notebook> book = ofRed();
    // Exactly once: a photo stored twice would be as wrong as one that was lost.
    return book && std::ranges::count(book->photos, photo.id, &NotePhoto::id) == 1;
  }));
}

// What a player has is narrowed down step by step: the scene offers three tools, the role allows
// two of them, and scripts give or take single ones.
TEST_F(InvestigationKit, ToolsFollowTheSceneTheRoleAndScripts) {
  Open(R"({"tools":["scanner","notebook","calculator"]})",
       R"("roles":[{"id":"r","can":{"tools":["calculator","notebook"]}}],"teams":[],"assign":{"roles":"auto"})");
  QueltPlayers::Assign(Net::Me(), "r", std::nullopt, false);
  ASSERT_TRUE(Until([&] { return QueltPlayers::RoleOf() == "r"; }));
  using Tools = std::vector<std::string>;
  // The scanner is missing because the role doesn't allow it. The order isn't that of the role,
  // which names the calculator first.
  EXPECT_EQ(QueltKit::Tools(), (Tools{"notebook", "calculator"}));
  TestPage page;
  // Runs a script with one block and returns whether the calculator is there afterwards.
  const auto tell = [&](const char* what) {
    page.Run({AtStart({Block("kit_tool", {{"action", what}, {"tool", "calculator"}})})});
    CatchUp();
    return QueltKit::HasTool("calculator");
  };
  EXPECT_FALSE(tell("Take away"));
  EXPECT_TRUE(tell("Give"));
  QueltKit::SetToolHere("camera", true);  // the scene has none
  QueltKit::SetToolHere("notebook", false);
  QueltKit::SetToolHere("calculator", false);
  // With the last tool gone the info reads "-", which stands for no tools at all. The camera isn't
  // in it, though it was switched on just before.
  EXPECT_EQ(Net::Info(Net::Me(), QueltKit::ToolsKey), "-");
  EXPECT_EQ(QueltKit::Tools(), Tools{});
  // Written directly, as it might arrive from elsewhere: the duplicate and the unknown "hammer"
  // drop out. The scanner counts although the role lacks it, since what is given to a player goes
  // before the role.
  Net::SetInfo(Net::Me(), QueltKit::ToolsKey, std::string("scanner,scanner,hammer"));
  EXPECT_EQ(QueltKit::Tools(), Tools{"scanner"});
}

TEST_F(InvestigationKit, TheWindowFindsNotesAndKeepsItsPlace) {
  Open(R"({"tools":["notebook"]})");
  Notebook book;
  for (int i = 0; i < 300; ++i) {
    const std::string id = "c" + std::to_string(i);
    // 300 clues are far more than the window shows at once, so that the count of rows below says
    // something.
    book.clues.push_back({.id = id, .at = "2026-01-01T10:00:00Z", .title = "Clue " + std::to_string(i)});
  }
  KitNotebook::Edit().Merge(book);
  QueltKit::SetNote("c7", "Ask HUGO");
  KitWindow::Open();
  stage.Run(0.5);
  // Counts the active children only, because the list may keep rows that it doesn't show at the
  // moment.
  const auto rows = [&] {
    size_t all = 0;
    for (Node* row : stage.Shown("Left/List").Below<ScrollView>()->content()->node().children()) all += row->active();
    return all;
  };
  // The list makes rows for what is near the view and not for all 300 entries.
  EXPECT_LT(rows(), 60u);
  stage.Click("Left/Search");
  // Small letters find "HUGO", and they find it in the note, since the title of that clue is just
  // "Clue 7".
  stage.Type("hugo");
  stage.Run(0.5);
  EXPECT_EQ(rows(), 1u);
  ASSERT_TRUE(stage.Has("Entry_clue:c7"));
  stage.Click("Important");
  stage.Run(0.3);
  // The button acts on the entry that the search left, without a click on its row.
  EXPECT_TRUE(QueltKit::Book().Clue("c7")->important);
}

TEST_F(InvestigationKit, ItsMakerChoosesToolsCategoriesAndCluesOfScripts) {
  Open(R"({"tools":["calculator"]})");
  // Makes this player count as an editor, which the panel for the settings asks for.
  EditMode::editors->Add([] { return true; });
  KitSettingsPanel::Toggle();
  stage.Run(0.5);
  stage.Click("Tool_notebook/Head/Switch");
  // The part for categories appears only once the notebook is switched on, since it belongs to
  // that tool.
  ASSERT_TRUE(Until([&] { return stage.Has("kit.settings.addCategory"); }, 3));
  stage.Run(1);
  // The panel is longer than its view and grows with each entry added, so each button is scrolled
  // to before the click.
  const auto click = [&](const char* name) {
    Node& node = stage.Shown(name);
    node.Above<ScrollView>()->Show(*node.Get<Box>(), 60);
    stage.Run(0.1);
    stage.Click(name);
    stage.Run(0.5);
  };
  click("kit.settings.addCategory");
  click("kit.settings.addClue");
  KitSettingsPanel::Close();  // saves what is still due
  ASSERT_TRUE(Until([&] { return KitSettings::Now()->clues.size() == 1; }, 10));
  // The notebook was switched on last and stands first all the same: the tools keep an order of
  // their own.
  EXPECT_EQ(KitSettings::Now()->tools, (std::vector<std::string>{"notebook", "calculator"}));
  ASSERT_EQ(KitSettings::Now()->categories.size(), 1u) << Record::Write(*KitSettings::Now());
  EXPECT_EQ(KitSettings::Now()->categories[0].name.Get(), "Category 1");
  // A clue made in the settings, found by no card, must be known to the search for clues like any
  // other.
  EXPECT_TRUE(QueltClues::Find(KitSettings::Now()->clues[0].id));
}

TEST_F(InvestigationKit, TheCalculatorTakesWhatOnesKeysPrint) {
  Open(R"({"tools":["calculator"]})");
  KitCalculator::Open();
  stage.Run(0.2);
  const struct {
    const char *typed, *shown;
  } sums[]{{"2+3=", "5"}, {"2*3=", "6"}, {"8-3=", "5"}, {"1,5×2=", "3"}, {"key 7/2=", "3.5"}};
  for (const auto& sum : sums) {
    // Clears the sum before, since the loop uses one window for all rows.
    stage.Press(Key::Delete);
    stage.Type(sum.typed);
    EXPECT_EQ(stage.Shown("Calculator/Display").AllBelow<Label>()[1]->text(), sum.shown) << sum.typed;
  }
}

TEST_F(InvestigationKit, TheKeysOfTheCalculatorStandInColumnsWithWholeSigns) {
  Open(R"({"tools":["calculator"]})");
  // The usual screen first, then the phone: the second round changes the stage, and nothing in
  // this test changes it back.
  for (const bool phone : {false, true}) {
    if (phone) AsPhone(stage);
    KitCalculator::Open();
    stage.Run(0.5);
    // Corners 0 and 2 lie opposite each other, so their x are the left and right edge of a key.
    const auto at = [&](const std::string& key) { return stage.Shown("Key_" + key).Get<Box>()->Corners(); };
    using Columns = std::vector<std::vector<std::string>>;
    // Each inner list is one column from top to bottom. The phone has the operators in a column of
    // four, the other layout spreads some of them along the top and the right.
    const Columns columns =
        phone
            ? Columns{{"7", "4", "1"}, {"8", "5", "2"}, {"9", "6", "3"}, {"÷", "×", "−", "+"}, {"C", "back", "%", "="}}
            : Columns{{"C", "7", "4", "1"}, {"back", "8", "5", "2"}, {"÷", "9", "6", "3"}, {"×", "−", "+", "="}};
    for (const auto& keys : columns) {
      for (const std::string& key : keys) {
        EXPECT_NEAR(at(key)[0].x, at(keys[0])[0].x, 0.5) << key;
        EXPECT_NEAR(at(key)[2].x, at(keys[0])[2].x, 0.5) << key;
        // The sign must fit its key whole: a label that is too narrow would cut it.
        const Label* sign = stage.Shown("Key_" + key).Below<Label>();
        EXPECT_FALSE(sign->layout().cut()) << key;
      }
    }
    // The 0 reaches across the first two columns, so its right edge is that of the 2.
    EXPECT_NEAR(at("0")[2].x, at("2")[2].x, 0.5) << "as wide as two";
    EXPECT_NEAR(at("%")[0].x, at("=")[0].x, 0.5);
    // From one row to the next, that is a key with the gap below it. Both use the same corner, and
    // y grows upwards, so the 7 above the 4 gives a positive number.
    const float apart = at("7")[0].y - at("4")[0].y;
    if (phone) EXPECT_GE(apart, 0.1f * Screen::Size().y) << "for fingers: 7 mm";
  }
}

TEST_F(InvestigationKit, OnePutsEveryToolAwayWhereOneLeavesEveryCloseView) {
  AsPhone(stage);
  Open(R"({"tools":["camera","scanner"]})");
  const auto placeOf = [&](const std::string& button) { return stage.Shown(button).Get<Box>()->Corners()[0]; };
  // A close view is shown just to measure where its back button stands. It is destroyed at once,
  // so that it doesn't lie over the tools that are tried next.
  Node& view = CloseViewBack::Show({}).node();
  stage.Run(0.1);
  const Vector3 usual = placeOf("closeView.back");
  DestroyNow(view);
  for (const std::string tool : {"QueltKitCamera", "QueltKitScanner"}) {
    tool == "QueltKitCamera" ? KitCamera::Open() : KitScanner::Open();
    stage.Run(0.5);
    // Within 5 pixels rather than exact, because a button may grow while the pointer is on it.
    EXPECT_LT(Distance(placeOf(tool + "/Close"), usual), 5) << tool << ", be it larger under the pointer";
    stage.Click(tool + "/Close");
    EXPECT_FALSE(KitFinder::AnyOpen()) << tool;
  }
}

// "12" is a lamp at the left, whose card opens by a click.
TEST_F(InvestigationKit, TheScannerReadsWhatOneClicksAndNothingElseHappens) {
  Open(R"({"tools":["scanner"]})");
  // A press now opens the lamp's card without the scanner. That makes the later check meaningful
  // that the card stays closed.
  QueltRecords::Change(*QueltInfo::Present()[0], [](InfoBlock& block) { block.open = "press"; });
  Node& lamp = QueltInfo::Present()[0]->node();
  PutBeforeEyes(lamp, {-0.8f, 1.5f, 1.5f});
  stage.Add("Pointer").Add<QueltPointerMode>();
  const Vector3 seen = Camera::Main()->ToScreen(lamp.position());
  // The window may exist while its card is hidden, so both are asked.
  const auto scanned = [&] { return stage.Has("QueltKitScanned") && stage.Find("QueltKitScanned/Card").shown(); };
  KitScanner::Open();
  stage.Run(1);
  // The lamp is at the left, so the middle of the screen hits nothing that could be scanned.
  stage.ClickAt(Screen::Size() / 2);
  EXPECT_FALSE(scanned());
  stage.ClickAt({seen.x, seen.y});
  stage.Run(0.5);
  EXPECT_TRUE(scanned());
  EXPECT_FALSE(InfoCard::IsOpen());
  stage.Press(Key::Escape);

  // The mouse turns the view: it does so again after the card, towards the next thing.
  QueltPointerMode::SetFreeCursor(false);
  // With the cursor held, one aims with the middle of the view. The eye is therefore turned to the
  // lamp before the button is pressed.
  stage.Find("Eye").SetRotation(Quaternion::Looking(lamp.position() - Vector3{0, 1.6f, -1}));
  stage.Run(0.5);
  ASSERT_FALSE(QueltPointerMode::IsCursorFree());
  stage.HoldMouse(true);
  stage.HoldMouse(false);
  stage.Run(0.3);
  ASSERT_TRUE(scanned());
  // The card needs a free cursor for its button. Closing it must restore the state from before,
  // which is checked last.
  EXPECT_TRUE(QueltPointerMode::IsCursorFree());
  stage.Click("QueltKitScanned/Card/Footer/common.close");
  stage.Run(0.3);
  EXPECT_FALSE(QueltPointerMode::IsCursorFree());
}

// Of the second one, only a lock of hair may show.
TEST_F(InvestigationKit, APhotoNamesNobodyWhoStandsBehindAnother) {
  TP level = Level();
  // Seen from the eye at z = -1, 31 hides x up to about 0.43 at the front of 32, whose right edge
  // is at 0.17 + 0.3 = 0.47. Some 4 cm of 60 remain visible. 33 stands free, 1.2 to the side.
  const std::map<std::string, Vector3> places{{"31", {0, 0, 2}}, {"32", {0.17f, 0, 3.2f}}, {"33", {1.2f, 0, 3.2f}}};
  for (const auto& [id, place] : places) {
    TPTexte person = level.Textes[0];
    // Both fields carry the id, since a copy would otherwise share one with the text that it was
    // made from.
    person.randomNumber = person.Id = id;
    person.properties = R"({"character":{}})";
    level.Textes.push_back(person);
  }
  Enter();
  Furnish(level);
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && QueltCharacter::Present().size() == places.size(); }));
  for (QueltCharacter* person : QueltCharacter::Present()) {
    Node& body = person->node().AddChild("Body");
    // A box 0.6 wide and 1.7 high, raised by half its height so that it stands on the floor. It
    // gives each person something solid that can hide another.
    body.SetLocalPose(Up * 0.85f, {}, {0.6f, 1.7f, 0.6f});
    body.Add<MeshRenderer>([](MeshRenderer& made) {
      made.SetMesh(Mesh::Box());
      made.SetMaterial(Make<Material>(Shader::Lit()));
    });
  }
  stage.Find("Eye").SetLocalPose({0, 1.6f, -1}, {}, One);
  std::string seen;
  for (int i = 0; i < 30; ++i) {  // whether something shows is asked of a picture, which comes later
    stage.Frame();
    // Emptied in each frame: what counts is the answer of the last one, when the picture has had
    // time to come.
    seen.clear();
    // Put back in each frame, or a person who moves by itself could step out from behind the
    // other.
    for (QueltCharacter* person : QueltCharacter::Present())
      person->node().SetLocalPose(places.at(person->node().Get<RuntimeMadeObject>()->objectApiID), {}, One);
    for (const KitCamera::Subject& one : KitCamera::Find(*Camera::Main())) seen += one.id + " ";
  }
  EXPECT_EQ(seen, "char:31 char:33 ");
}

TEST(Calculator, ComputesAsOneTypes) {
  // `keys` are pressed one by one, then the line being typed and the line above it are compared. ×
  // goes before +, so 2+3×4 is 14. Long results are rounded, and small ones are written without an
  // exponent. A second operator replaces the first, a second point is ignored, and ÷ 0 leaves the
  // sum as it stands.
  const struct {
    const char *keys, *typed, *above;
  } cases[]{{"2 + 3 × 4 =", "14", "2+3×4"},
            {"1 0 ÷ 4 =", "2.5", "10÷4"},
            {"1 ÷ 3 =", "0.33333333", "1÷3"},
            {"0 . 1 + 0 . 2 =", "0.3", "0.1+0.2"},
            {"3 ÷ 1 0 0 0 0 0 0 0 0 0 =", "0.000000003", "3÷1000000000"},
            {"5 + ×", "5×", ""},
            {"× −", "−", ""},
            {"− 3 + 5 =", "2", "−3+5"},
            {"2 + 3 = 4", "4", ""},
            {"2 + 3 = +", "5+", "2+3"},
            {"2 + 3 = back", "", "2+3"},
            {"3 . 5 . + 2 . 1 .", "3.5+2.1", ""},
            {"2 0 0 + 1 0 %", "200+20", ""},
            {"2 0 0 − 1 0 %", "200−20", ""},
            {"2 0 0 × 1 0 %", "200×0.1", ""},
            {"5 0 %", "0.5", ""},
            {"5 + %", "5+", ""},
            {"7 ÷ 0 =", "7÷0", ""}};
  // The percent key depends on the operator before it: after + or − it takes a share of the left
  // number, so 10 % of 200 becomes 20; after × it is just 0.1. After "=", a digit begins a new
  // sum, while an operator goes on with the result: 2+3 gives "5+".
  for (const auto& [keys, typed, above] : cases) {
    Sum sum;
    for (const std::string& key : Text::Split(keys, " ")) sum.Press(key, '.');
    EXPECT_EQ(sum.typed(), typed) << keys;
    EXPECT_EQ(sum.above(), above) << keys;
  }
  EXPECT_EQ(Sum::Evaluate("2,5×2", ','), 5);
  // A sum that isn't finished has no value, which differs from a value of 0.
  EXPECT_EQ(Sum::Evaluate("2+", '.'), std::nullopt);
  EXPECT_EQ(Sum::Say(-0.125, ','), "-0,125");
}
