/*
 * Runs a shared whiteboard with a pen on this device and guests in the same room, and checks that
 * all come to hold the same strokes through undo, clearing, dropped lines and late arrival. Draw
 * goes through a WhiteboardWriter, while DrawAs and ClearAs raise room events straight from a
 * guest's client. SeenBy replays what a guest heard and On reads the board's history; both give
 * authors and numbers in order, so they compare directly. Events need time to arrive, so CatchUp
 * or Until has to run before such a comparison.
 */
#include <gmock/gmock.h>

#include <random>

#include "app/activity/results/NewSession.h"
#include "app/classroom/boards/WhiteboardNet.h"
#include "app/classroom/boards/WhiteboardWriter.h"
#include "app/network/Multiplayer.h"
#include "rooms/wire/Drawing.h"
#include "tests/support/app/PlainWorld.h"
#include "tests/support/app/RoomsTest.h"

using namespace Quelt::Whiteboard;
using testing::IsEmpty;
using testing::Not;

namespace {

// People who draw on one board, each in their own program.
struct WhiteboardTest : RoomsTest {
  using Strokes = std::vector<std::pair<int32_t, int32_t>>;  // their authors and numbers

  // Waits for the key because drawing events name their board by it. EXPECT_TRUE doesn't end the
  // test, so the board is returned even if no key came.
  QueltWhiteboard& Open() {
    Enter();
    QueltWhiteboard& board = QueltWhiteboard::Build(stage.Add("Wall"), {2, 1});
    EXPECT_TRUE(Until([&] { return board.HasKey(); }));
    return board;
  }
  // Begins a line only when the pen is up, so a second call without Lift goes on with the same
  // line. The ten points share the first coordinate and run from 0 to 0.9 in the second.
  static void Draw(WhiteboardWriter& pen, QueltWhiteboard& board, float at) {
    if (!pen.Down()) pen.Begin(board, {30, 30, 30, 255}, 262, false);
    for (int i = 0; i < 10; ++i) pen.Add({at, static_cast<float>(i) / 10});
    pen.Tick();
  }
  // Group equals Id, so each of these strokes is a line of its own. The room keeps the event,
  // which lets a board built later still get it. Strokes are told apart by author and id, so one
  // guest needs a new id each time.
  static void DrawAs(Guest& guest, const QueltWhiteboard& board, int32_t id) {
    WhiteboardStroke stroke;
    stroke.Id = stroke.Group = id;
    stroke.Points = {WhiteboardStroke::Pack({0.1f, 0.1f}), WhiteboardStroke::Pack({0.9f, 0.9f})};
    guest.client->post.Raise(Drawing::Stroke,
                             RoomTable{{Drawing::BoardKey, board.Key()},
                                       {Drawing::AuthorKey, guest.actor()},
                                       {Drawing::GroupKey, id},
                                       {Drawing::DataKey, WhiteboardCodec::EncodeStroke(stroke)}},
                             Protocol::To::All, Protocol::Keep::Yes);
  }
  // The table holds the board's key alone, so the removal isn't narrowed to one author or group.
  static void ClearAs(Guest& guest, const QueltWhiteboard& board) {
    guest.client->post.Raise(Drawing::Stroke, RoomTable{{Drawing::BoardKey, board.Key()}}, Protocol::To::All,
                             Protocol::Keep::Remove);
  }
  // What is on the board after all that another program has heard.
  static Strokes SeenBy(const Guest& guest) {
    // Strokes come as tables and undo or clear as packed bytes, so each event is tried as both.
    // The key that Peek reads isn't compared with anything: the result fits only while the guest
    // has heard of a single board.
    Strokes seen;
    for (const RoomEvent& event : guest.heard) {
      if (const RoomTable* table = event.code == Drawing::Stroke ? event.content.As<RoomTable>() : nullptr) {
        const auto stroke = WhiteboardCodec::DecodeStroke(*table->Get<Bytes>(Drawing::DataKey), event.sender);
        seen.emplace_back(stroke->Author, stroke->Id);
      }
      const Bytes* bytes = event.code == Drawing::Message ? event.content.As<Bytes>() : nullptr;
      int32_t board = 0, author = 0, group = 0;
      const WhiteboardOp what = bytes ? WhiteboardCodec::Peek(*bytes, board) : WhiteboardOp::None;
      if (what == WhiteboardOp::Clear) seen.clear();
      // Erases by group although the list holds ids. That works while a line is one stroke, whose
      // id is also its group; the later strokes of a long line would stay.
      if (what == WhiteboardOp::Undo && WhiteboardCodec::DecodeUndo(*bytes, author, group))
        std::erase(seen, std::pair(author, group));
    }
    return seen;
  }
  // Committed strokes come before posted ones, and that order is part of what is compared. Lines
  // still open aren't counted.
  static Strokes On(const QueltWhiteboard& board) {
    Strokes all;
    for (const auto* lines : {&board.History().Committed(), &board.History().Posted()}) {
      for (const auto& line : *lines) all.emplace_back(line.stroke->Author, line.stroke->Id);
    }
    return all;
  }
};

}  // namespace

// Every device finds the same number for the same board.
TEST_F(WhiteboardTest, TheRoomKnowsBoardsByTheirPlaces) {
  QueltWhiteboard& alone = Open();
  EXPECT_LT(alone.Key(), 0);
  EXPECT_EQ(262, alone.WidthFor(0.008f));
  EXPECT_EQ(1, alone.WidthFor(0));
  Node& thing = stage.Add("Thing");
  thing.Add<NetView>().view().SetId(12);
  std::vector<int32_t> keys;
  for (int i = 0; i < 10; ++i) QueltWhiteboard::Build(thing, {1, 1});
  stage.Frame();
  for (const QueltWhiteboard* board : thing.AllBelow<QueltWhiteboard>()) keys.push_back(board->Key());
  // A thing's keys start at eight times its id: 12 * 8 = 96, up to 103. The eighth, ninth and
  // tenth board share 103, since 104 already belongs to thing 13.
  EXPECT_THAT(keys, testing::ElementsAre(96, 97, 98, 99, 100, 101, 102, 103, 103, 103));
  // One whose thing the room doesn't know yet waits for that.
  Node& late = stage.Add("Late");
  NetView& view = late.Add<NetView>();
  QueltWhiteboard& waits = QueltWhiteboard::Build(late, {1, 1});
  stage.Run(1);
  // The key is worked out from the id, so there is none before SetId. One frame later it is 13 * 8
  // = 104.
  EXPECT_FALSE(waits.HasKey());
  view.view().SetId(13);
  stage.Frame();
  EXPECT_EQ(104, waits.Key());
}

TEST_F(WhiteboardTest, AllBoardsComeToHoldTheSame) {
  QueltWhiteboard& board = Open();
  Guest& lena = Come("lena");
  // The fixed seed gives the same order of steps in each run, so a failure can be repeated.
  std::mt19937 random(3);
  WhiteboardWriter pen;
  for (int32_t id = 1; id < 200; ++id) {
    // Seven of the twelve outcomes draw. The pen is lifted only about half of those times, so
    // undo, clear and frames also fall in the middle of a line.
    switch (random() % 12) {
      case 0: board.UndoMine(); break;
      case 1: id % 3 ? ClearAs(lena, board) : void(board.ClearForEveryone()); break;
      case 2:
      case 3: stage.Frame(); break;
      case 4: others.Run(0.003); break;
      default:
        if (random() % 2) DrawAs(lena, board, id);
        Draw(pen, board, static_cast<float>(id) / 200);
        if (random() % 2) pen.Lift();
    }
  }
  pen.Lift();
  // A clear may have been the last random step; this stroke makes sure that two empty boards can't
  // pass for equal ones.
  DrawAs(lena, board, 999);
  CatchUp();
  EXPECT_THAT(On(board), Not(IsEmpty()));
  EXPECT_EQ(SeenBy(lena), On(board));
  EXPECT_THAT(board.History().Posted(), IsEmpty());
}

TEST_F(WhiteboardTest, ADroppedLineTakesNothingAlong) {
  QueltWhiteboard& board = Open();
  Guest& lena = Come("lena");
  WhiteboardWriter pen;
  Draw(pen, board, 0.1f);
  pen.Lift();
  const Strokes first = On(board);
  DrawAs(lena, board, 5);
  CatchUp();
  // The pen stays down here, so the connection breaks in the middle of this line and the next Draw
  // carries it on.
  Draw(pen, board, 0.2f);
  Multiplayer::Client().line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  // Meanwhile one goes on drawing, and takes something back; the others clear the board and draw anew.
  Draw(pen, board, 0.3f);
  pen.Lift();
  Draw(pen, board, 0.4f);
  pen.Lift();
  // Takes back the line at 0.4, the last one lifted, while there is no room to tell.
  EXPECT_TRUE(board.UndoMine());
  Draw(pen, board, 0.5f);
  ClearAs(lena, board);
  DrawAs(lena, board, 6);
  bool everEmpty = false;
  ASSERT_TRUE(Until([&] {
    // Looked at on each try, so that a board wiped and filled again during the return is noticed
    // too.
    everEmpty = everEmpty || On(board).empty();
    return Multiplayer::InRoom();
  }));
  CatchUp();
  EXPECT_FALSE(everEmpty);
  pen.Lift();
  CatchUp();
  EXPECT_EQ(SeenBy(lena), On(board));
  // Left are the line from 0.2 to 0.3, the one at 0.5 and the guest's stroke 6. Her clear took the
  // line at 0.1 and her stroke 5, and the one at 0.4 was undone.
  EXPECT_EQ(3u, On(board).size());
  EXPECT_THAT(On(board), Not(testing::Contains(first[0])));
}

TEST_F(WhiteboardTest, HalfALineStaysUntilItsAuthorIsGone) {
  QueltWhiteboard& board = Open();
  Guest& lena = Come("lena");
  WhiteboardStroke half;
  half.Id = half.Group = 4;
  half.Points = {1, 2, 3};
  lena.client->Raise(Drawing::Message, WhiteboardCodec::EncodeLive(board.Key(), half, 0, 3));
  ASSERT_TRUE(Until([&] { return board.History().Open().size() == 1; }));
  lena.client->line()->Break();
  ASSERT_TRUE(Until([&] { return Multiplayer::Client().room()->Find(lena.actor())->inactive; }));
  // A player whose line dropped is only inactive and may come back to finish, so the open line has
  // to stay. Leave is what ends it.
  EXPECT_EQ(1u, board.History().Open().size());
  ASSERT_TRUE(Until([&] { return lena.In(); }));
  lena.client->Leave();
  EXPECT_TRUE(Until([&] { return board.History().Open().empty(); }));
}

// Long lines go on in the next stroke, and are undone together.
TEST_F(WhiteboardTest, ALongLineIsSeveralStrokes) {
  QueltWhiteboard& board = Open();
  WhiteboardWriter pen;
  QueltWhiteboard::MayDraw = std::function<bool(QueltWhiteboard&)>([](QueltWhiteboard&) { return false; });
  pen.Begin(board, {}, 262, false);
  pen.Add({0.5f, 0.5f});
  EXPECT_FALSE(pen.Down());
  // An empty function sets no rule. MayDraw is static, so the refusal would otherwise last beyond
  // this test.
  QueltWhiteboard::MayDraw = std::function<bool(QueltWhiteboard&)>();
  pen.Begin(board, {}, 262, false);
  for (int i = 0; i < 600; ++i) {
    pen.Add({0.05f + 0.0015f * static_cast<float>(i), 0.5f});
    pen.Add({0.05f + 0.0015f * static_cast<float>(i) + 0.0001f, 0.5f});  // nearer than any line is wide
  }
  pen.Lift();
  ASSERT_TRUE(Until([&] { return board.History().Committed().size() == 3; }));
  const auto& lines = board.History().Committed();
  EXPECT_EQ(240u, lines[0].stroke->Points.size());
  EXPECT_EQ(lines[0].stroke->Points.back(), lines[1].stroke->Points.front());
  // The close points are dropped, which leaves 600. Each further stroke repeats the last point
  // before it: 240, then 1 + 239, then 1 + 121 = 122.
  EXPECT_EQ(122u, lines[2].stroke->Points.size());
  EXPECT_TRUE(board.UndoMine());
  EXPECT_TRUE(board.History().IsEmpty());
}

// What was drawn before the board stood here is on it at once.
TEST_F(WhiteboardTest, ABoardThatComesLateHoldsWhatWasDrawnBefore) {
  QueltWhiteboard& board = Open();
  Guest& lena = Come("lena");
  DrawAs(lena, board, 1);
  // Copied before the node is destroyed. The new board needs the same name to stand in the same
  // place and find the same strokes.
  const std::string name = board.node().parent()->name;
  DestroyNow(*board.node().parent());
  CatchUp();
  QueltWhiteboard& again = QueltWhiteboard::Build(stage.Add(name), {2, 1});
  EXPECT_TRUE(Until([&] { return again.HasKey(); }));
  EXPECT_EQ(SeenBy(lena), On(again));
}

// Whoever cleared a board as the line dropped, and lost their place, waits for no word of it in the next room.
TEST_F(WhiteboardTest, AnotherRoomShowsAllThatIsDrawnThere) {
  QueltWhiteboard& board = Open();
  Multiplayer::Client().line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  EXPECT_TRUE(board.ClearForEveryone());
  board.JoinedAnew();
  auto stroke = Make<WhiteboardStroke>();
  stroke->Author = 7;
  stroke->Id = stroke->Group = 1;
  stroke->Points = {1};
  board.RemoteStroke(stroke);
  // A board still waiting for its own clear to be confirmed would hold this stroke back;
  // JoinedAnew has to end that wait.
  EXPECT_EQ(1u, On(board).size());
}

// What the trainer has prepared stays, and so does what belongs to the scene.
TEST_F(WhiteboardTest, TheNextGroupFindsNothingThatLearnersDrew) {
  PlainWorld::LetOnlyPlay(backend.service);
  QueltWhiteboard& board = Open();
  QueltWhiteboard& lasting = QueltWhiteboard::Build(stage.Add("Other wall"), {2, 1});
  QueltWhiteboard::Lasts->Add([&](const QueltWhiteboard& one) { return &one == &lasting; });
  ASSERT_TRUE(Until([&] { return lasting.HasKey(); }));
  Guest& lena = Come("lena");
  WhiteboardWriter pen;
  Draw(pen, board, 0.5f);
  pen.Lift();
  const Strokes prepared = On(board);
  DrawAs(lena, board, 1);
  DrawAs(lena, lasting, 2);
  CatchUp();
  ASSERT_EQ(On(board).size(), 2u);
  Quelt::Creator::NewSession::ForAll();
  EXPECT_TRUE(Until([&] { return On(board) == prepared; }));
  CatchUp();
  // Compared once more after CatchUp, so that events arriving late can't bring the learner's
  // stroke back unnoticed.
  EXPECT_EQ(On(board), prepared);
  EXPECT_EQ(On(lasting).size(), 1u);
}

// The room lets no learner clear a board, and doesn't know its rule.
TEST_F(WhiteboardTest, LearnersAskTheDeviceThatDecidesToClearIt) {
  PlainWorld::LetOnlyPlay(backend.service);
  QueltWhiteboard& board = Open();
  Guest& lena = Come("lena");
  DrawAs(lena, board, 1);
  CatchUp();
  // The refusal comes first because the one stroke has to survive it to be cleared in the second
  // round. It also shows that ClearAs alone does nothing here: only the request sent to the
  // master, with the asking player known, empties the board.
  for (const bool may : {false, true}) {
    QueltWhiteboard::MayClear = [may](QueltWhiteboard&, const RoomPlayer* by) { return by && may; };
    ClearAs(lena, board);
    lena.client->post.Raise(70, RoomList{"board.clear", WriteJson(board.Key())}, Protocol::To::Master);
    CatchUp();
    EXPECT_EQ(On(board).empty(), may);
  }
}
