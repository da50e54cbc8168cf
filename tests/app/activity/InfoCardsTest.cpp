// Things that explain themselves: a creator writes a card, people read it.
#include "app/activity/cards/InfoCard.h"
#include "app/activity/clues/QueltClues.h"
#include "app/backend/session/UserData.h"
#include "app/blocks/pages/ProjectRepository.h"
#include "app/files/downloads/CacheSystem.h"
#include "app/files/pictures/CreatorSounds.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/LabelSpot.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "engine/device/Texture.h"
#include "engine/input/Cursor.h"
#include "engine/interface/controls/DropDown.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "service/storage/Database.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/Editing.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/engine/WavFile.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltLoc;

namespace {

// Plays both sides of an info card: the creator who fills it in through the inspector, and the
// visitors who find, open and read it. Open() furnishes a scene whose lamp carries the given
// properties and must come before anything that uses the lamp. Setting the editing member makes
// the lamp the inspector's chosen thing, and clearing it makes the test a visitor again.
// Approach() brings the lamp before the eyes, Card() reaches its block, and Title() and Words()
// read the card that is open on the screen. Later tests add clues, sound, pictures, other people
// in the room and the stored events.
struct InfoCardsTest : LearnersTest {
  Ref<RuntimeMadeObject> lamp;
  Editing editing;
  InfoCardsTest() {
    // Asked anew whenever the inspector wants to know, so assigning to editing is enough to choose
    // the lamp or nothing.
    QueltInspectorTabs::chosen = [this] { return editing ? lamp.Get() : nullptr; };
  }
  void Open(const char* properties = "") {
    TP level = Level();
    // The properties go in before the scene is furnished, so the lamp is made with its card
    // instead of getting one later.
    level.Lumieres[0].properties = properties;
    Enter();
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    lamp = RuntimeMadeObject::WithId("12");
    stage.Run(0.5);
  }
  void Approach() {
    PutBeforeEyes(lamp->node());
    stage.Run(1);
  }
  // Follows the pointer unchecked, so the lamp must have a card by now: from "info" in its
  // properties, or added in the inspector.
  QueltInfo& Card() { return *lamp->node().Get<QueltInfo>(); }
  // Has() comes first, so a name that isn't there gives false and never reaches Find().
  bool Shown(const char* name) { return stage.Has(name) && stage.Find(name).shown(); }
  std::string Title() { return stage.Shown("QueltInfoCard/Card/Head/Words/Title").Get<Label>()->text(); }
  std::string Words() { return stage.Shown("QueltInfoCard/Card/Body/Text").Get<Label>()->text(); }
  Vector2 PixelOf(Vector3 place) {
    const Vector3 seen = Camera::Main()->ToScreen(place);
    return {seen.x, seen.y};
  }
  void ClickOn(Vector3 place) {
    stage.ClickAt(PixelOf(place));
    stage.Run(0.3);
  }
};

}  // namespace

TEST_F(InfoCardsTest, ACreatorWritesACardInTwoLanguagesAndEachReadsTheirs) {
  Open();
  editing = true;
  stage.Run(0.5);
  stage.Click("Chip_roles");
  ASSERT_TRUE(Until([&] { return Shown("Role_info"); }, 3));
  stage.Click("Role_info/Head/parts.add.button");
  ASSERT_TRUE(Until([&] { return Shown("infoContainer"); }, 3));
  // A new card isn't blank: its title starts as the name of the thing.
  EXPECT_EQ(Card().block().title.In("en"), "Lamp");
  // Fields are picked by their order in the panel, 0 for the title and 1 for the text. SelectAll
  // lets the new words replace the old ones, and Tab leaves the field so that they are written.
  auto type = [&](size_t which, const char* words) {
    TextField& field = *stage.Find("infoContainer").AllBelow<TextField>(false)[which];
    stage.Click(field.node());
    field.SelectAll();
    stage.Type(words);
    stage.Press(Key::Tab);
    stage.Run(0.3);
  };
  // The spaces at both ends are meant: the record below must hold "The lamp" without them.
  type(0, " The lamp ");
  type(1, "It gives light.");
  stage.Click("Lang_fr");
  stage.Run(0.5);
  type(0, "La lampe");
  type(1, "Elle éclaire.");
  EXPECT_EQ(Record::Write(Card().block().title), R"({"en":"The lamp","fr":"La lampe"})");

  editing = false;
  Card().Open();
  stage.Run(0.5);
  EXPECT_EQ(Title(), "The lamp");
  // The card stays open while the language changes, so its words must follow without a second
  // Open().
  QueltLoc::SetLanguage("fr");
  stage.Run(0.2);
  EXPECT_EQ(Title(), "La lampe");
  EXPECT_EQ(Words(), "Elle éclaire.");
}

TEST_F(InfoCardsTest, ASliderThatRestsInTheHandStaysThere) {
  Open(R"({"info":{"hint":"always"}})");
  editing = true;
  stage.Run(0.5);
  stage.Click("Chip_info");
  stage.Run(0.5);
  Box& bar = *stage.Shown("infoContainer/info.hint.size/Bar").Get<Box>();
  // Turns a share of the bar into a pixel at half its height. With corners at x 100 and 300, a
  // share of 0.4 gives 100 + 200 * 0.4 = 180. The corners are copied once, so later points don't
  // depend on the bar still being the same node.
  auto at = [corners = bar.Corners()](float share) {
    const Vector3 place = corners[0] + (corners[2] - corners[0]) * Vector3{share, 0.5f, 0};
    return Vector2{place.x, place.y};
  };
  stage.MoveMouse(at(0.2f));
  stage.HoldMouse(true);
  stage.Frame();
  stage.MoveMouse(at(0.4f));
  // The button stays down for this whole second; that is the rest in which the value gets written.
  stage.Run(1);
  const float first = Card().block().hintSize;  // it was written while the slider rested
  EXPECT_GT(first, 1.5f);
  // The same drag goes on. Had the write replaced the slider under the hand, this move would
  // change nothing and the size would stay at its first value.
  stage.MoveMouse(at(0.9f));
  stage.Frame();
  stage.HoldMouse(false);
  stage.Run(1);
  EXPECT_GT(Card().block().hintSize, first + 1);
}

TEST_F(InfoCardsTest, WhoComesNearIsOfferedTheCard) {
  Open(R"({"info":{"title":{"en":"The lamp"},"hint":"always"}})");
  int looked = 0;
  QueltInfo::Looked->Listen(Action<QueltInfo&>([&](QueltInfo&) { ++looked; }));
  EXPECT_TRUE(Shown("InfoBadge"));
  Approach();
  EXPECT_FALSE(Shown("InfoBadge"));  // the prompt says it now
  stage.Press(Key::E);
  stage.Run(0.5);
  EXPECT_TRUE(InfoCard::IsOpen());
  EXPECT_EQ(looked, 1);
  EXPECT_EQ(Title(), "The lamp");
  // The card has a title but no text, so standing words take the place of an empty body.
  EXPECT_EQ(Words(), QueltLoc::Get("info.noText"));
  stage.Click("QueltInfoCard/Card/Footer/common.close");
  stage.Run(0.5);
  EXPECT_FALSE(InfoCard::IsOpen());
  lamp->SetMeshRenderer(false);
  stage.Run(0.5);
  EXPECT_FALSE(QueltInteractable::Focused() || Shown("InfoBadge")) << "there is nothing to be seen";
  lamp->SetMeshRenderer(true);
  stage.Run(0.5);
  EXPECT_TRUE(QueltInteractable::Focused());
  // The lamp is still near and visible here, so only editing can be what takes the prompt away.
  editing = true;
  stage.Run(0.5);
  EXPECT_FALSE(QueltInteractable::Focused());
}

TEST_F(InfoCardsTest, NobodyWearsTheBadgeOfAThingBehindThem) {
  Open(R"({"info":{"hint":"always"}})");
  const Vector3 eye = Scenes::Find("Eye")->position(), badge = stage.Find("InfoBadge").position();
  std::vector<Vector3> standing;
  // Listeners add places to the list they are handed. This one reads the standing variable by
  // reference, so each call of isSeen can move the person without listening again.
  LabelSpot::People->Listen(Action<std::vector<Vector3>&>(
      [&](std::vector<Vector3>& people) { people.insert(people.end(), standing.begin(), standing.end()); }));
  const auto isSeen = [&](float share) {  // of the way from the eye
    // A share of 0.5 is halfway to the badge, and 1.5 is half the distance again beyond it.
    const Vector3 place = Lerp(eye, badge, share);
    // The person's spot lies 1.5 below the line of sight, so that the line passes through the body
    // and not at the feet.
    standing = {place - Up * 1.5f};
    stage.Run(0.5);
    // The badge's node stays in the scene; being hidden shows in its canvas, which is why this
    // doesn't ask Shown().
    return stage.Find("InfoBadge").Get<Canvas>()->enabled();
  };
  EXPECT_FALSE(isSeen(0.5f));
  EXPECT_TRUE(isSeen(1.5f)) << "they stand behind it";
}

TEST_F(InfoCardsTest, AFingerMayMissTheBadgeByAMillimetre) {
  AsPhone(stage);
  Open(R"({"info":{"hint":"always","open":"press"}})");
  const Node& badge = stage.Find("InfoBadge");
  // Measures upwards from the badge in its own space, in widths of the badge. On a square badge
  // the edge is at 0.5 from the middle, so 0.7 is a near miss and 1.2 a clear one.
  const auto beside = [&](float widths) { return badge.world().Point({0, widths * badge.Get<Box>()->width(), 0}); };
  // The clear miss goes first, while no card is open; after a hit, a closed card could no longer
  // be told from a missed click.
  ClickOn(beside(1.2f));
  EXPECT_FALSE(InfoCard::IsOpen());
  ClickOn(beside(0.7f));
  EXPECT_TRUE(InfoCard::IsOpen());
}

TEST_F(InfoCardsTest, ACardMayOpenByAClickOnTheThingOrItsBadge) {
  Open(R"({"info":{"hint":"always","open":"press"}})");
  Approach();
  // A card that opens by press gives no prompt, even to somebody standing right before it.
  EXPECT_FALSE(QueltInteractable::Focused());
  for (Vector3 place : {lamp->node().position(), stage.Find("InfoBadge").position()}) {
    ClickOn(place);
    EXPECT_TRUE(InfoCard::IsOpen());
    // Closed again in each round, so the second click has to open the card by itself.
    stage.Press(Key::Escape);
    stage.Run(0.5);
    EXPECT_FALSE(InfoCard::IsOpen());
  }
  // The mouse turns the view, towards the badge.
  Node& eye = *Scenes::Find("Eye");
  eye.SetRotation(Quaternion::Looking(stage.Find("InfoBadge").position() - eye.position()));
  Cursor::SetLocked(true);
  stage.HoldMouse(true);
  stage.HoldMouse(false);
  // Asked without running the stage, so the card must be open as soon as the button is let go.
  EXPECT_TRUE(InfoCard::IsOpen());
  Cursor::SetLocked(false);
  // The view is set straight again, because the clicks that follow find their pixel through the
  // camera.
  eye.SetRotation({});
  stage.Press(Key::Escape);
  stage.Run(0.5);
  stage.Find("Player").SetPosition({0, 0, -1.9f});  // 0.2 + 2.5 + 0.75 from its face at 1.3
  stage.Run(0.3);
  ClickOn(lamp->node().position());
  EXPECT_TRUE(InfoCard::IsOpen());
  stage.Press(Key::Escape);
  // A tenth further back the same click does nothing, so the reach ends between these two places.
  stage.Find("Player").SetPosition({0, 0, -2});
  stage.Run(0.5);
  ClickOn(lamp->node().position());
  EXPECT_FALSE(InfoCard::IsOpen());
}

TEST_F(InfoCardsTest, OddSizesOfABadgeAreHeldToWhatMakesSense) {
  // Zero, negative sizes and NAN count as the plain size 1; other sizes are held between 0.5 and
  // 4, so 10 becomes 4, 0.2 becomes 0.5 and 1.25 stays. NAN needs its own case, since comparing it
  // with a bound is false either way and a clamp would let it through.
  for (auto [size, scale] : {std::pair(0.0f, 1.0f), {-2, 1}, {NAN, 1}, {10, 4}, {0.2f, 0.5f}, {1.25f, 1.25f}}) {
    InfoBlock block;
    block.hintSize = size;
    EXPECT_EQ(block.HintScale(), scale) << size;
  }
}

TEST_F(InfoCardsTest, AClueClosesTheCardBeforeAndAfter) {
  Open(R"({"info":{"clue":{"id":"c1","when":"search"},"beforeClue":"closed","afterClue":"closed"}})");
  bool asked = false, has = false;
  // Both hooks answer from the local flags, so the test moves through the states of the search by
  // setting a bool, with no task or found clue in the scene.
  QueltInfo::clueIsAsked->Add([&](const std::string& id) { return asked && id == "c1"; });
  QueltInfo::hasClue->Add([&](const std::string& id) { return has && id == "c1"; });
  Approach();
  // The picture is there to show that the clue shuts more than the card: a click on an image of
  // the same thing is held back too.
  auto& shown = lamp->node().AddChild("Picture").Add<SpriteRenderer>();
  shown.SetSprite(Make<Sprite>(Make<Texture>(64, 64)));
  auto& picture = lamp->node().Add<ViewImageOnClick>();
  stage.Run(1);
  // Joined by "or", so each of the three ways in must be shut; the check after the clue is asked
  // for joins them by "and".
  EXPECT_FALSE(Card().MayOpen() || picture.ClickWouldOpen() || QueltInteractable::Focused());
  asked = true;
  stage.Run(1);
  EXPECT_TRUE(Card().MayOpen() && picture.ClickWouldOpen() && QueltInteractable::Focused());
  has = true;
  // No time passes after the flag changes, so MayOpen() has to work out its answer when asked.
  EXPECT_FALSE(Card().MayOpen());
  // A wanted card opens although "afterClue" says closed. The addresses are compared, so the wish
  // is for this card alone.
  QueltInfo::isWanted->Add([&](const QueltInfo& card) { return &card == &Card(); });
  EXPECT_TRUE(Card().MayOpen()) << "a task asks them to read it";
}

TEST_F(InfoCardsTest, ItsMakerGivesItAClueWhoseNameFollowsTheTitle) {
  Open(R"({"info":{"text":{"en":"The lamp was lit at midnight."}}})");
  editing = true;
  stage.Run(0.5);
  stage.Click("Chip_info");
  auto click = [&](const char* name) {
    Node& node = stage.Shown(name);
    // The panel is longer than its view, so the node is scrolled into sight before the click,
    // which has to land on it.
    node.Above<ScrollView>()->Show(*node.Get<Box>(), 60);
    stage.Run(0.1);
    stage.Click(name);
    stage.Run(0.5);
  };
  click("AddsClue/Switch");
  const std::string first = Card().block().ClueId();
  // The card has no title of its own, so the clue borrows the card's text, and the id is made from
  // those same words.
  EXPECT_EQ(Card().block().clue->title.In("en"), "The lamp was lit at midnight.");
  EXPECT_TRUE(QueltClues::IsMadeFrom(first, "The lamp was lit at midnight.")) << first;
  EXPECT_EQ(QueltClues::Uses(first), 1);
  // The bool serves as the index of the choice: true picks entry 1, where the clue is searched
  // for, and false entry 0. What the card does before the search is offered for the first only.
  for (const bool sought : {true, false}) {
    stage.Find("kit.clue.when").Below<DropDown>()->SetValue(sought);
    stage.Run(0.5);
    EXPECT_EQ(stage.Has("info.beforeClue"), sought) << "what the card does before the search";
  }
  auto type = [&](const char* name, const char* words) {
    click(name);
    stage.Find(name).Get<TextField>()->SelectAll();
    stage.Type(words);
    stage.Press(Key::Tab);
    stage.Run(0.3);
  };
  type("ClueTitle", "Lamp oil");
  // Nothing else refers to the clue yet, so its id may still change along with the title.
  EXPECT_TRUE(QueltClues::IsMadeFrom(Card().block().ClueId(), "Lamp oil")) << Card().block().ClueId();
  EXPECT_EQ(stage.Find("ClueId").Get<TextField>()->text(), Card().block().ClueId());
  const std::string oil = Card().block().ClueId();
  // Any thing other than the lamp will do to hold the task that names the clue.
  const auto list = std::ranges::find_if(*RuntimeMadeObject::All, [&](auto* one) { return one != lamp.Get(); });
  (*list)->SetElementProps(WriteJson({{"tasks", {{"target", oil}}}}));
  // The scene needs time to take in the task; until then the next title could still change the id.
  CatchUp();
  type("ClueTitle", "Whale oil");
  EXPECT_EQ(Card().block().ClueId(), oil) << "a task asks for it";
  type("ClueId", "L’huile !");
  // Capitals become small, the apostrophe becomes an underscore, and the space and the mark at the
  // end leave nothing behind.
  EXPECT_EQ(Card().block().ClueId(), "l_huile");
  type("ClueTitle", "Oil of the lamp");
  EXPECT_EQ(Card().block().ClueId(), "l_huile");  // the creator has named it
  ASSERT_TRUE(QueltClues::Find("l_huile"));
  EXPECT_EQ(QueltClues::Find("l_huile")->where, "Info card of Lamp");
  click("AddsClue/Switch");
  EXPECT_FALSE(Card().block().clue);
  EXPECT_FALSE(QueltClues::Find("l_huile"));
}

TEST_F(InfoCardsTest, TheVoiceEndsWithTheCardAlsoWhenItCameLate) {
  // 80000 samples at 8000 a second last ten seconds, so a voice that falls silent in this test was
  // stopped and didn't just run out.
  const std::vector<uint8_t> tone = WavFile({1, 8000, std::vector<float>(80000, 0.5f)});
  const std::string link = "https://quelt.example/voice.wav";
  // Kept under its link beforehand, so that loading it doesn't depend on an address that has no
  // file behind it.
  CacheSystem::Instance->Keep(link, std::string(tone.begin(), tone.end()));
  Open((R"({"info":{"sound":")" + link + R"("}})").c_str());
  auto read = [&] {
    Card().Open();
    stage.Run(0.5);
    stage.Click("QueltInfoCard/Card/Footer/info.readAloud");
  };
  auto speaks = [&] { return stage.Find("QueltInfoVoice").Get<SoundSource>()->playing(); };
  read();
  stage.Press(Key::Escape);
  EXPECT_FALSE(InfoCard::IsOpen());
  // Loading the same link here tells when the sound is ready. Without that wait, silence could
  // merely mean that it hadn't arrived.
  Task<Own<SoundClip>> sound = CreatorSounds::Load(link);
  ASSERT_TRUE(Until([&] { return sound.Done(); }, 5));
  ASSERT_TRUE(sound.Result());
  stage.Run(0.2);
  EXPECT_FALSE(speaks());
  read();
  // The counterpart: with the card left open the voice does begin, so the silence above came from
  // closing.
  EXPECT_TRUE(Until(speaks, 5));
  stage.Press(Key::Escape);
  // Closing must stop the sound at once, since the stage isn't run in between.
  EXPECT_FALSE(speaks());
}

TEST_F(InfoCardsTest, PicturesTurnInACircle) {
  Open(R"({"info":{"pictures":["a.png","b.png","c.png"]}})");
  Card().Open();
  stage.Run(0.5);
  auto place = [&] { return stage.Shown("Pictures/Pill/Text").Get<Label>()->text(); };
  EXPECT_EQ(place(), "1 / 3");
  // From the first picture back leads to the last, 1 to 3, and from there forward to 1 again.
  stage.Click("Pictures/Previous");
  stage.Run(0.5);
  EXPECT_EQ(place(), "3 / 3");
  stage.Click("Pictures/Next");
  stage.Run(0.5);
  EXPECT_EQ(place(), "1 / 3");
}

TEST_F(InfoCardsTest, PicturesComeFromTheFilesOfTheCreator) {
  // Three files are put in the library, and only one may be offered: the song isn't a picture, and
  // the last file belongs to somebody else.
  Database(backend.service.Certificate().parent_path() / "quelt.db", Database::Use::Write)
      .RunAll(
          "INSERT INTO library (owner, title, description, type, file, pages) VALUES (1, 'Sun', '', 'IMG', "
          "'sun.png', 0), (1, 'Song', '', 'AUDIO', 'song.ogg', 0), (2, 'Theirs', '', 'IMG', 'theirs.png', 0);");
  Open(R"({"info":{"pictures":["a.png"]}})");
  editing = true;
  stage.Run(0.5);
  stage.Click("Chip_info");
  stage.Run(0.5);
  stage.Click("infoContainer/info.pictures.add");
  ASSERT_TRUE(Until([&] { return Shown("File"); }, 5));
  EXPECT_EQ(stage.Find("File").parent()->children().size(), 1u);
  stage.Run(0.5);
  stage.Click("File");
  ASSERT_EQ(Card().block().pictures.size(), 2u);
  // The new picture goes after the one the card had, and only the end of its link is compared.
  EXPECT_TRUE(Card().block().pictures[1].ends_with("sun.png"));
  stage.Run(0.5);
  EXPECT_FALSE(stage.Has("QueltMediaPicker"));
  const auto rows = stage.Find("infoContainer").children();
  EXPECT_EQ(std::ranges::count_if(rows, [](Node* row) { return row->name == "Picture"; }), 2);
}

TEST_F(InfoCardsTest, OneCanOpenACardForOthers) {
  Open(R"({"info":{}})");
  Guest& guest = Come("jonas");
  Card().OpenFor({QueltCreatorNet::Find(guest.actor())});
  auto heard = [&] {
    return std::ranges::any_of(guest.heard, [](const RoomEvent& event) {
      const auto* list = event.content.As<RoomList>();
      // The list is tested before its entries are read, because other events may carry something
      // that isn't a list.
      return event.code == 71 && list && (*list)[0] == RoomValue("info.open") && (*list)[1] == RoomValue("12");
    });
  };
  EXPECT_TRUE(Until(heard, 5));
  // The card was opened for the guest alone, so it must stay shut here.
  EXPECT_FALSE(InfoCard::IsOpen());
  const auto open = [&] { guest.client->Raise(71, RoomList{"info.open", "12"}, RoomClient::To::Others); };
  open();
  // Gives the event time to arrive; otherwise the card would be shut simply because nothing had
  // come yet.
  CatchUp();
  EXPECT_FALSE(InfoCard::IsOpen()) << "no script of the scene does that";
  UnifiedPageDocument page;
  page.PageId = page.PageName = "Cards";
  // The same message from the guest is obeyed once a script of the scene opens this very card.
  page.Roots = {AtStart({Block("info_open", {{"info", "12"}})})};
  ProjectRepository::Instance().UpsertPage(std::move(page));
  int looked = 0;
  QueltInfo::Looked->Listen(Action<QueltInfo&>([&](QueltInfo&) { ++looked; }));
  open();
  EXPECT_TRUE(Until([] { return InfoCard::IsOpen(); }, 5));
  open();
  CatchUp();
  EXPECT_EQ(looked, 1) << "it is open already";
}

TEST_F(InfoCardsTest, WhatIsReadIsKeptForReports) {
  Open(R"({"info":{}})");
  Card().Open();
  Card().Open();
  Database database(backend.service.Certificate().parent_path() / "quelt.db", Database::Use::Read);
  auto kept = [&]() -> std::string {
    Rows rows = database.Ask(
        "SELECT count(*), min(content) FROM sessionEvents JOIN sessions ON session = sessions.id WHERE scene = 42");
    // Stays empty until exactly two events are stored for the scene, which keeps the wait below
    // going. The query hands back one of the two, the lesser by its text.
    return rows.Next() && rows.Number(0) == 2 ? std::string(rows.Text(1)) : "";
  };
  ASSERT_TRUE(Until([&] { return !kept().empty(); }, 20));
  const Json event = *ReadJson(kept());
  EXPECT_EQ(TextOf(event, "type"), "info.look");
  EXPECT_EQ(TextOf(event, "ref"), "12");
  EXPECT_EQ(TextOf(event, "user"), UserData::Instance->id);
}

TEST_F(InfoCardsTest, WordsOfOneLanguageServeAll) {
  struct Case {
    const char *json, *english, *french, *written;
  };
  // A bare word counts as English and serves French too, and an empty entry is passed over for one
  // with words. Keys that differ only in case are one language: "EN" keeps its spelling but takes
  // the later value, "Star". A number inside becomes text, so 3 is written as "3".
  for (const Case& it : {Case{R"("Sun")", "Sun", "Sun", R"({"en":"Sun"})"},
                         {"[]", "", "", "{}"},
                         {"null", "", "", "{}"},
                         {R"({"fr":"Soleil"})", "Soleil", "Soleil", R"({"fr":"Soleil"})"},
                         {R"({"en":"","fr":"Soleil"})", "Soleil", "Soleil", R"({"fr":"Soleil"})"},
                         {R"({"EN":"Sun","en":"Star","fr":3})", "Star", "3", R"({"EN":"Star","fr":"3"})"}}) {
    Reading<LocText> text = Record::Read<LocText>(std::string_view(it.json));
    ASSERT_TRUE(text) << it.json;
    EXPECT_EQ(text->Get("en"), it.english) << it.json;
    EXPECT_EQ(text->Get("fr"), it.french) << it.json;
    EXPECT_EQ(Record::Write(*text), it.written) << it.json;
  }
  // A number standing alone is refused, unlike one inside an object.
  EXPECT_FALSE(Record::Read<LocText>(std::string_view("3")));
}
