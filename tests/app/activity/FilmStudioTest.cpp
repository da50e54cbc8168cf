// Making a film of the space: clips on a timeline, and the cards and narration for it.
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/QueltPresent.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/present/studio/CutscenePreview.h"
#include "app/activity/present/studio/PresentPanel.h"
#include "app/activity/present/studio/PresentWindows.h"
#include "app/activity/stage/PresentStage.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/people/pointing/QueltOutlineShell.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"
#include "tests/app/activity/FilmText.h"
#include "tests/support/app/AsPhone.h"
#include "tests/support/app/Editing.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;

namespace {

// Fit is tried with one row per rule: a start before zero is moved to zero, a clip that would run
// past the film's 12 s is moved back with its length kept (10 + 5 becomes 7 + 5), a length is held
// between 0.3 s and the whole film, and starts snap to tenths.
TEST(FilmLanes, KeepClipsWithinTheFilm) {
  const CutsceneBlock film = FilmOf("{}");  // 12 s
  // The rows 0.25 and 0.75 pin down how ties are rounded: 2.5 tenths become 2 and 7.5 tenths
  // become 8, so a tie goes to the even tenth. Rounding halves up would give 0.3 for the first.
  const struct {
    FilmLanes::Span wanted, got;
  } drags[]{{{-3, 2}, {0, 2}},       {{11.5f, 2}, {10, 2}}, {{2.349f, 1}, {2.3f, 1}}, {{0.25f, 1}, {0.2f, 1}},
            {{0.75f, 1}, {0.8f, 1}}, {{10, 5}, {7, 5}},     {{3, 0.1f}, {3, 0.3f}},   {{3, 50}, {0, 12}}};
  for (const auto& [wanted, got] : drags) {
    const FilmLanes::Span fit = FilmLanes::Fit(film, wanted);
    EXPECT_FLOAT_EQ(fit.at, got.at) << wanted.at << " + " << wanted.len;
    EXPECT_FLOAT_EQ(fit.len, got.len) << wanted.at << " + " << wanted.len;
  }
  CutsceneBlock shorter = FilmOf(R"({"shots":[{"id":"a","at":10},{"id":"b","at":1,"len":5}]})");
  // Shortening the film treats clips differently from a drag: a clip that still begins in time
  // keeps its start and loses its tail, so b goes from 1 + 5 to 1 + 3. Clip a began at 10, beyond
  // the new end, and is left as the shortest clip there is, 0.3 s long, at 4 - 0.3 = 3.7.
  FilmLanes::SetLength(shorter, 4);
  EXPECT_FLOAT_EQ(shorter.shots[0].at, 3.7f);
  EXPECT_FLOAT_EQ(shorter.shots[0].len, 0.3f);
  EXPECT_FLOAT_EQ(shorter.shots[1].len, 3);
  // A film's length is held between 2 s and 600 s, whatever is asked for.
  FilmLanes::SetLength(shorter, 1);
  EXPECT_EQ(shorter.length, 2);
  FilmLanes::SetLength(shorter, 1000);
  EXPECT_EQ(shorter.length, 600);
}

TEST(FilmLanes, BeginOnceThePictureHasFadedIn) {
  for (const auto& [fades, begins] : {std::pair{R"([{"len":1.5}])", 1.5f},
                                      {R"([{"at":0.02,"len":1}])", 0.0f},
                                      {R"([{"dir":"out","len":1}])", 0.0f},
                                      {R"([{"len":40}])", 12.0f},
                                      {"[]", 0.0f}})
    EXPECT_EQ(FilmLanes::FirstPicture(FilmOf(R"({"fades":)" + std::string(fades) + "}")), begins) << fades;
}

TEST(FilmLanes, ACharacterKeepsTheirLane) {
  // Ada is listed in the cast and Ben only appears through his act, so the listed ones come first.
  CutsceneBlock film =
      FilmOf(R"({"cast":["ada"],"acts":[{"id":"a1","character":"ben"},{"id":"a2","character":"ada"}]})");
  EXPECT_EQ(FilmLanes::Cast(film), (std::vector<std::string>{"ada", "ben"}));
  // Once his only act is gone, Ben can be known from nothing but the cast, so Remove has to enter
  // him there. An id that no clip has changes nothing.
  FilmLanes::Remove(film, "a1");
  FilmLanes::Remove(film, "a2");
  FilmLanes::Remove(film, "nobody");
  EXPECT_TRUE(film.acts.empty());
  EXPECT_EQ(FilmLanes::Cast(film), (std::vector<std::string>{"ada", "ben"}));
}

// ---- in a room. The words "11" carry a film of 12 s.

struct FilmStudioTest : ElementsTest {
  Editing editing;

  // Brings up a room whose element "11" holds the given film, with the studio open on it. The
  // scene has to be loaded before the film is set, since the element is looked up by its id, and
  // editing is switched on before the studio opens.
  void Open(const std::string& film) {
    Enter();
    Furnish();
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    editing = true;
    RuntimeMadeObject::WithId("11")->SetElementBlob(R"({"cutscene":)" + film + "}");
    ASSERT_EQ(QueltCutscene::Present().size(), 1u);
    CutsceneEditor::Open(Kept());
    stage.Run(0.3);
  }
  // The film as the space holds it, which lags behind Editor().film() until the studio writes its
  // draft. It takes the first film present, so a test with a second one can't rely on it.
  static QueltCutscene& Kept() { return *QueltCutscene::Present()[0]; }
  // Valid only while the studio is open: Current() is dereferenced unchecked, so tests ask
  // IsOpen() first wherever it may have closed.
  static CutsceneEditor& Editor() { return *CutsceneEditor::Current(); }
  // What others have written reaches this device like this.
  static void OthersChange(const std::function<void(CutsceneBlock&)>& change) {
    // This goes to the record itself and past the studio's draft, so the studio has to notice the
    // change and merge it.
    QueltRecords::Change(Kept(), [&](CutsceneBlock& film) { change(film); });
  }
  // Replaces what a field holds, as everything is selected before typing. The typing is not ended
  // here: the caller does so with a click, with Enter or by leaving, which is often the very thing
  // under test.
  void Fill(const char* field, const char* text) {
    Node& input = stage.Shown(field);
    auto& typed = *input.Below<TextField>();
    typed.StartTyping();
    typed.SelectAll();
    stage.Type(text);
  }
};

TEST_F(FilmStudioTest, ADragMovesAClipAndIsWrittenOnce) {
  Open(R"({"shots":[{"id":"late","at":6},{"id":"first","len":4}],"fades":[{"id":"f","len":1.5}]})");
  EXPECT_EQ(Editor().selected(), "first");
  // The film opens at 1.5 s, the end of its fade, and not at 0, where the screen would still be
  // dark.
  EXPECT_FLOAT_EQ(Editor().preview().time(), 1.5f) << "the picture is there by then";
  int writes = 0;
  Object listener;
  QueltCutscene::Changed->Listen(&listener, [&] { ++writes; });
  // The clip has no length of its own and gets the default of 3 s, so a third of its width is one
  // second. Widths are in canvas units and drags in screen pixels, hence the canvas scale.
  const float second = stage.Shown("Clip_late").Get<Box>()->width() / 3;
  const float pixels = second * Canvas::Of(Editor().window().stage().node())->Scale();
  stage.Drag("Clip_late", Vector2{-2 * pixels, 0});
  EXPECT_EQ(Editor().selected(), "late");
  // Two seconds to the left of 6 is 4. The tolerance is a little over a tenth because starts snap
  // to tenths.
  EXPECT_NEAR(Editor().film().shots[0].at, 4, 0.11f);
  EXPECT_EQ(Kept().block().shots[0].at, 6) << "more may follow";
  stage.Click("Clip_first");
  EXPECT_EQ(Editor().selected(), "first");
  EXPECT_FLOAT_EQ(Editor().preview().time(), 1.5f);
  // The draft is written after a short rest without further changes, and 0.8 s is long enough for
  // it. Choosing another clip in between must not cause a second write.
  stage.Run(0.8);
  EXPECT_NEAR(Kept().block().shots[0].at, 4, 0.11f);
  EXPECT_EQ(writes, 1);
}

// In a long film, it is hardly wider than the grip at its end.
TEST_F(FilmStudioTest, AShortClipMovesAsAWhole) {
  Open(R"({"length":120,"shots":[{"id":"s","len":120}],"fades":[{"id":"f","at":60,"len":1}]})");
  // One second out of 120 makes a very narrow clip, so the drag starts close to its grip. It has
  // to change the start and leave the length at 1; pulling the end instead would do the reverse.
  stage.Drag("Clip_f", Vector2{100, 0});
  EXPECT_GT(Editor().film().fades[0].at, 65);
  EXPECT_FLOAT_EQ(Editor().film().fades[0].len, 1);
}

// The handle at the end of "first" lies right where "next" begins, so both could take the finger.
// The chosen clip wins. Its length goes from 4 to 6 s while "next" stays at 4, so clips may
// overlap.
TEST_F(FilmStudioTest, FingersPullTheEndOfTheChosenClipAlsoWhereAnotherFollows) {
  // Set before the studio opens, so that it is laid out for a phone from the start.
  AsPhone(stage);
  Open(R"({"shots":[{"id":"first","len":4},{"id":"next","at":4,"len":4}]})");
  const float second = stage.Shown("Clip_next").Get<Box>()->width() / 4;
  const float pixels = second * Canvas::Of(Editor().window().stage().node())->Scale();
  stage.Drag("Clip_first/Handle", Vector2{2 * pixels, 0});
  EXPECT_EQ(Editor().selected(), "first");
  EXPECT_NEAR(Editor().film().shots[0].len, 6, 0.11f);
  EXPECT_EQ(Editor().film().shots[1].at, 4);
}

TEST_F(FilmStudioTest, WhatOthersChangeStaysAlsoWhenOnesOwnIsTakenBack) {
  Open(R"({"shots":[{"id":"a","name":"Door"},{"id":"b","at":5,"name":"Window"}]})");
  // This change is still only in the draft when the other one arrives, so the studio has to join
  // the two instead of replacing its draft with what came in.
  Editor().draft().Do([](CutsceneBlock& film) { film.shots[0].name = "Mine"; });
  OthersChange([](CutsceneBlock& film) { film.shots[1].name = "Theirs"; });
  EXPECT_EQ(Editor().film().shots[0].name, "Mine");
  EXPECT_EQ(Editor().film().shots[1].name, "Theirs");
  stage.Run(0.8);
  EXPECT_EQ(Kept().block().shots[0].name, "Mine");
  EXPECT_EQ(Kept().block().shots[1].name, "Theirs");
  // Undo takes back one's own step and not a whole earlier film. Restoring a snapshot from before
  // "Mine" would also turn "Theirs" back into "Window".
  stage.Press(Key::LeftControl, Key::Z);
  EXPECT_EQ(Editor().film().shots[0].name, "Door");
  EXPECT_EQ(Editor().film().shots[1].name, "Theirs");
  stage.Press(Key::LeftControl, Key::Y);
  EXPECT_EQ(Editor().film().shots[0].name, "Mine");
}

// The press that ends the typing is a click on its button all the same.
TEST_F(FilmStudioTest, TheClickThatEndsTypingCounts) {
  Open("{}");
  // Each row goes on from the one before. A decimal comma is read like a point, 1 is raised to 2
  // and 1000 lowered to 600, while "x" is no number and leaves the 2 of the previous row in place.
  for (const auto& [typed, seconds] :
       {std::pair{"5,5", 5.5f}, {"1", 2.0f}, {"x", 2.0f}, {"1000", 600.0f}, {"8.5", 8.5f}}) {
    Fill("Length", typed);
    const size_t shots = Editor().film().shots.size();
    stage.Click("Add_camera");
    EXPECT_EQ(Editor().film().length, seconds) << typed;
    EXPECT_EQ(Editor().film().shots.size(), shots + 1) << typed;
    // The film began without clips and thus with none chosen. Letting go of the new shot puts each
    // round back into that state.
    Editor().Select("");
  }
  EXPECT_EQ(Editor().film().shots[1].name, "Shot 2");
}

TEST_F(FilmStudioTest, LeavingKeepsWhatWasChanged) {
  Open(R"({"shots":[{"id":"a","name":"Door"}]})");
  // The name is typed but neither confirmed nor left, so closing the studio has to end the typing
  // first and then write.
  Fill("ShotName", "The door");
  editing = false;
  // Much shorter than the rest after which a draft is normally written, so the name can only be
  // kept because closing writes at once.
  stage.Run(0.1);
  EXPECT_FALSE(CutsceneEditor::IsOpen());
  EXPECT_EQ(Kept().block().shots[0].name, "The door");
  editing = true;
  CutsceneEditor::Open(Kept());
  stage.Run(0.1);
  // Without its film the studio has nothing to edit, and it has to close by itself instead of
  // holding on to a removed one.
  Kept().Remove();  // somebody deletes the film
  stage.Run(0.1);
  EXPECT_FALSE(CutsceneEditor::IsOpen());
}

TEST_F(FilmStudioTest, ItComesBackAfterTheFilmWasTriedInTheRoom) {
  Open(R"({"length":2,"shots":[{"id":"a"},{"id":"b","at":1}]})");
  // Another clip than the first is chosen, so that the check further down can tell a remembered
  // choice from the one made on opening.
  Editor().ShowClip("b");
  stage.Press(Key::F5);
  EXPECT_FALSE(CutsceneEditor::IsOpen());
  ASSERT_TRUE(Until([] { return !CutscenePlayer::Watching().empty(); }));
  // The film ends by itself after 2 s, and that brings the studio back.
  ASSERT_TRUE(Until([] { return CutsceneEditor::IsOpen(); }));
  EXPECT_TRUE(CutscenePlayer::Watching().empty());
  EXPECT_EQ(Editor().selected(), "b");
  EXPECT_FALSE(CreatorMarkers::Shown()) << "the picture is that of the learners";
  stage.Press(Key::F5);
  // Editing ends while the second try is starting or running. The studio may then not return, even
  // though editing is on again by the time the film is over.
  editing = false;  // they leave the room, say
  stage.Run(0.1);
  editing = true;
  EXPECT_TRUE(CreatorMarkers::Shown());
  ASSERT_TRUE(Until([] { return CutscenePlayer::Watching().empty(); }));
  // Longer than the whole film, so a late return would be seen.
  stage.Run(3);
  EXPECT_FALSE(CutsceneEditor::IsOpen());
}

TEST(FilmStudio, ShowsNoOutlineAroundWhatIsSelected) {
  OwnSpace space{TP()};
  TP level = ElementsTest::Level();
  const std::string id = "24";
  TPTexte& words = level.Textes[0];
  words.randomNumber = words.Id = id;
  words.properties = R"({"cutscene":{"shots":[{"id":"s"}]}})";
  space.Save(level);
  ASSERT_TRUE(space.Enter() && space.Until([&] { return QueltCutscene::Get(id); }));
  // The element is selected the way an editor would do it, since the outline appears only around a
  // selection. Opening the studio hides the outline but keeps the selection, which is why it is
  // back after closing.
  QueltEditPresenter::Ensure().Session().Select(space.Element(id).node().Get<QueltEditTarget>(), Clock::RealTime());
  space.stage.Run(0.1);
  const auto& outline = *space.stage.Find("SelectionOutline").Get<QueltOutlineShell>();
  EXPECT_TRUE(outline.ActiveAndEnabled());
  CutsceneEditor::Open(*QueltCutscene::Get(id));
  EXPECT_FALSE(outline.ActiveAndEnabled());
  CutsceneEditor::Close();
  EXPECT_TRUE(outline.ActiveAndEnabled());
}

// ---- cards and narration

TEST_F(FilmStudioTest, ANewCardIsWrittenInItsWindow) {
  Open("{}");
  const std::string id = PresentWindows::NewCard();
  EXPECT_EQ(id, "card1");
  // Looks the card up anew on each call and returns a copy, so every check sees the latest edit
  // and not the card as it was when the test began.
  const auto card = [&] { return *QueltPresent::Editing().Card(id); };
  EXPECT_EQ(card().title.In("fr"), "Bienvenue");
  PresentWindows::EditCard(id);
  stage.Run(0.2);
  // Spaces around a title are dropped. No Enter follows, so the click on the style has to end the
  // typing and still choose the style.
  Fill("titleField", "  Tonight  ");
  stage.Click("QueltCardWindow/Card/Body/Viewport/Content/Two/Settings/Style/Choice1");
  EXPECT_EQ(card().title.In("en"), "Tonight");
  EXPECT_EQ(card().style, CardDef::Lower) << "the click counts as well";
  // Seconds are held between 1 and 60. "?" is no number and leaves the 2.5 from the row before.
  for (const auto& [typed, seconds] : {std::pair{"0.5", 1.0f}, {"75", 60.0f}, {"2,5", 2.5f}, {"?", 2.5f}}) {
    Fill("Seconds", typed);
    stage.Press(Key::Enter);
    EXPECT_EQ(card().seconds, seconds) << typed;
  }
  // Trying the card puts away both its window and the studio, and both have to come back
  // afterwards.
  stage.Click("TryIt");
  stage.Run(1);
  EXPECT_EQ(stage.Find("QueltPresentUI/Card").Get<Group>()->alpha(), 1) << "no window hides it";
  ASSERT_TRUE(Until([] { return PresentWindows::Open() && CutsceneEditor::IsOpen(); }));
  // A title of nothing but spaces is trimmed to an empty one in this language alone.
  Fill("titleField", " ");
  stage.Click("QueltCardWindow/Card/Footer/common.done");
  EXPECT_EQ(card().title.In("en"), "") << "and the card is called by its other words";
  EXPECT_FALSE(PresentWindows::Open());
}

TEST_F(FilmStudioTest, APieceThatOthersDeleteClosesItsWindow) {
  Open("{}");
  const std::string id = PresentWindows::NewLine();
  // The new line has to have reached the scene's record before it can be deleted there.
  ASSERT_TRUE(Until([] { return QueltRecords::OfScene(PresentBlock::Block); }, 5));
  PresentWindows::EditLine(id);
  stage.Run(0.2);
  EXPECT_TRUE(PresentWindows::Open());
  QueltPresent::Change([](PresentBlock& pieces) { pieces.lines.clear(); });
  EXPECT_TRUE(Until([] { return !PresentWindows::Open(); }, 2));
}

TEST_F(FilmStudioTest, TheEditorComesBackForTheFilmThatIsTried) {
  Open(R"({"length":3,"shots":[{"id":"s","len":3}]})");
  stage.Click("PlayHere");
  // Waits for both, since the studio must be gone and the film running before the end of another
  // film is announced below. The studio has to compare the id it is given and not return at any
  // end.
  ASSERT_TRUE(Until([] { return !CutsceneEditor::IsOpen() && !CutscenePlayer::Watching().empty(); }));
  (*CutscenePlayer::Ended)("another", false);
  EXPECT_FALSE(CutsceneEditor::IsOpen()) << "that one was skipped a while ago";
  EXPECT_TRUE(Until([] { return CutsceneEditor::IsOpen(); }, 10));
}

// The studio gives way, and comes back once both ends of the shot were looked for.
TEST_F(FilmStudioTest, AViewIsTakenWhereOneGoesForIt) {
  // A shot of kind "ab" has a view at its start and one at its end, so finding it takes two steps.
  // The studio stays away after the first.
  Open(R"({"length":3,"shots":[{"id":"s","len":3,"kind":"ab"}]})");
  // Puts the main camera at a spot on the x axis and lets the stage take it in before the next
  // click.
  const auto stand = [&](float x) {
    Camera::Main()->node().SetPosition({x, 2, 0});
    stage.Run(0.1);
  };
  stage.Click("present.shot.find");
  EXPECT_FALSE(CutsceneEditor::IsOpen());
  stand(3);
  stage.Click("present.shot.startHere");
  EXPECT_FALSE(CutsceneEditor::IsOpen());
  stand(5);
  stage.Click("present.shot.endHere");
  ASSERT_TRUE(CutsceneEditor::IsOpen());
  const ShotClip& shot = Editor().film().shots[0];
  EXPECT_NEAR(shot.from.Position().x, 3, 0.1f);
  EXPECT_NEAR(shot.to.Position().x, 5, 0.1f);

  stage.Click("present.shot.find");
  // Escape is the other way back: the studio opens again and the bar for finding views goes away
  // with it.
  stage.Press(Key::Escape);
  EXPECT_TRUE(CutsceneEditor::IsOpen());
  EXPECT_FALSE(stage.Has("QueltFilmView"));
}

// A shot along a path needs one, and paths are laid out in the space.
TEST_F(FilmStudioTest, TheToolToWhichItSendsPeopleLeadsBack) {
  Open(R"({"shots":[{"id":"a","len":3},{"id":"b","at":3,"len":3,"kind":"path"}]})");
  // The second shot is shown on purpose, as it is the one that lacks a path and offers the way to
  // the path tool. It also has to be the chosen one again on return.
  Editor().ShowClip("b");
  stage.Run(0.2);
  stage.Click("paths.panel.title");
  stage.Run(0.5);
  EXPECT_FALSE(CutsceneEditor::IsOpen());
  stage.Click("WayBack/Back");
  ASSERT_TRUE(CutsceneEditor::IsOpen());
  EXPECT_EQ(Editor().selected(), "b");
  CutsceneEditor::Close();
  // The same kind of tool opened from the rail, with no studio behind it, must not offer a way
  // back. One left over from the earlier trip would show up here.
  QueltEditRail::OpenTool("points");
  stage.Run(0.2);
  EXPECT_FALSE(stage.Has("WayBack")) << "there is nothing to go back to";
}

// ---- the panel

TEST_F(FilmStudioTest, ThePanelMakesAFilmAndComesBack) {
  Open("{}");
  // Only the room and its one film are wanted from Open, so the studio is closed again. The film
  // made below is then the second.
  CutsceneEditor::Close();
  QueltEditRail::OpenTool(PresentPanel::Tool);
  stage.Run(0.5);
  EXPECT_TRUE(PresentPanel::IsShown());
  stage.Click("AddCutscene");
  ASSERT_TRUE(Until([] { return CutsceneEditor::IsOpen(); }));
  EXPECT_FALSE(PresentPanel::IsShown());
  EXPECT_EQ(QueltCutscene::Present().size(), 2u);
  // A film made in the panel is not an empty one: it is 10 s long with two fades, where a stored
  // film without a length is read as 12 s.
  EXPECT_EQ(Editor().film().length, 10);
  EXPECT_EQ(Editor().film().fades.size(), 2u);
  CutsceneEditor::Close();
  EXPECT_TRUE(PresentPanel::IsShown());
}

}  // namespace
