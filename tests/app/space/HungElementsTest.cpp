// Elements that hang under others: each looks as its own properties say, for everybody.
#include "app/space/media/QueltElementTraits.h"
#include "app/space/nodes/ElementText.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/sound/SoundSource.h"
#include "tests/support/app/ElementsTest.h"

namespace {

// Runs the tests on two text elements, a board and a note, which are looked up afresh by id
// instead of being kept as pointers across loading.
struct HungElementsTest : ElementsTest {
  static constexpr const char *Board = "11", *Note = "15";
  // The note is a copy of the first text row under its own id and with no ScaleX, so two rows
  // differ in just these two values.
  static TP TwoTexts() {
    TP level = Level();
    level.Textes.push_back(level.Textes[0]);
    level.Textes[1].randomNumber = Note;
    level.Textes[1].ScaleX = std::nullopt;
    return level;
  }
  // Both lookups are dereferenced unchecked, so call this once the element has been made and has
  // its text.
  static ElementText& Words(const char* id) { return *RuntimeMadeObject::WithId(id)->node().Below<ElementText>(); }
  static bool Shown(const char* id) { return Words(id).node().Get<Canvas>()->enabled(); }
  static void Hang() { RuntimeMadeObject::WithId(Note)->SetMyParent(&RuntimeMadeObject::WithId(Board)->node()); }
};

TEST_F(HungElementsTest, HavePropertiesOfTheirOwn) {
  Enter();
  Furnish(TwoTexts());
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  // A ScaleX that is absent counts as 1, while the other two axes keep the 2 of the copied row.
  EXPECT_EQ(RuntimeMadeObject::WithId(Note)->node().localScale(), (Vector3{1, 2, 2}));
  Hang();
  // The sound sits below the note and thus also below the board, where a board that set the volume
  // of everything under it would reach it.
  auto& hum = RuntimeMadeObject::WithId(Note)->node().AddChild("Hum").Add<SoundSource>();
  RuntimeMadeObject::WithId(Note)->SetElementBlob(R"({"volume":0.25})");
  RuntimeMadeObject::WithId(Board)->SetElementBlob(R"({"size":7.0,"colour":"#0000FF","volume":0.5})");
  ASSERT_TRUE(Until([&] { return Words(Board).LetterSize() == 7 && hum.volume == 0.25f; }));
  ASSERT_TRUE(Words(Note).node().IsBelow(RuntimeMadeObject::WithId(Board)->node()));
  // Ten more rounds catch a board whose size 7 or volume 0.5 seeps down late. The note was given
  // no size, so it stays at 3.
  for (int i = 0; i < 10; ++i) {
    CatchUp();
    EXPECT_EQ(Words(Note).LetterSize(), 3);
    EXPECT_EQ(hum.volume, 0.25f);
  }
}

TEST_F(HungElementsTest, AreHiddenWithWhatTheyHangUnder) {
  Enter();
  Furnish(TwoTexts());
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  RuntimeMadeObject &board = *RuntimeMadeObject::WithId(Board), &note = *RuntimeMadeObject::WithId(Note);
  // Hidden before the note is hung, so the note has to take this over from the hanging itself, not
  // from a later change.
  board.SetMeshRenderer(false);
  Hang();
  EXPECT_TRUE(Until([] { return !Shown(Note); }));
  // Now the note is off by its own setting: showing the board again must not show the note, which
  // needs both to be on.
  note.SetMeshRenderer(false);
  board.SetMeshRenderer(true);
  EXPECT_TRUE(Shown(Board) && !Shown(Note));
  note.SetMeshRenderer(true);
  EXPECT_TRUE(Shown(Note));
  board.SetMeshRenderer(false);
  // Let go from a board that is still hidden, the note goes back to its own setting, which is on.
  note.SetMyParent(nullptr);
  EXPECT_TRUE(Until([] { return Shown(Note); }));
}

TEST_F(HungElementsTest, AreCopiedAsLargeAsTheyLook) {
  Enter();
  Furnish(TwoTexts());
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  RuntimeMadeObject& note = *RuntimeMadeObject::WithId(Note);
  Hang();
  ASSERT_TRUE(Until([&] { return note.HangsUnder(); }));
  Task<Ref<Node>> copying = note.CloneObjectAt({7, 1, 7});
  ASSERT_TRUE(Until([&] { return copying.Done() && copying.Result(); }));
  // World scale is compared, because the copy need not have the note's parent and its local scale
  // could rightly differ.
  EXPECT_LT((copying.Result()->worldScale() - Vector3{1, 2, 2}).Length(), 0.001f);
}

// A note that hangs under a hidden board, placed in either order before we came.
struct LateHungTest : HungElementsTest, testing::WithParamInterface<bool> {};

TEST_P(LateHungTest, LookTheSame) {
  Guest& lena = Come("lena");
  auto board = Make<RoomView>(*lena.client), note = Make<RoomView>(*lena.client);
  // The view takes the id of the placed object, so that the calls made through it below reach that
  // object.
  auto place = [&](RoomView& view, const char* id) { view.SetId(PlaceAs(lena, "SceneMaker/TextPrefab", id, 1)); };
  if (GetParam()) {
    place(*board, Board);
    place(*note, Note);
  } else {
    place(*note, Note);
    place(*board, Board);
  }
  // These calls are kept for whoever enters later. We enter after them, and the rows come last, so
  // furnishing must undo neither the parent nor the hiding.
  note->Call(CallTo::EveryoneInOrderKept, "RPC_SetParent", board->id());
  board->Call(CallTo::EveryoneInOrderKept, "RPC_SetMeshRenderer", false);
  Enter();
  ASSERT_TRUE(Until([&] { return RuntimeMadeObject::WithId(Note) && RuntimeMadeObject::WithId(Board); }));
  CatchUp();
  Furnish(TwoTexts());
  CatchUp();
  EXPECT_TRUE(RuntimeMadeObject::WithId(Note)->node().parent() == &RuntimeMadeObject::WithId(Board)->node());
  EXPECT_FALSE(Shown(Note) || Shown(Board));
  // A parent id of -1 means none: the note returns to the common parent of texts and shows, though
  // the board stays hidden.
  note->Call(CallTo::EveryoneInOrderKept, "RPC_SetParent", int32_t{-1});
  EXPECT_TRUE(Until([&] { return RuntimeMadeObject::WithId(Note)->node().parent() == maker->textParent.Get(); }));
  EXPECT_TRUE(Shown(Note));
}

INSTANTIATE_TEST_SUITE_P(BoardFirst, LateHungTest, testing::Bool());

}  // namespace
