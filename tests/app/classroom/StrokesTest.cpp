/*
 * Pins down the bytes of whiteboard strokes and checks how a WhiteboardHistory orders them. The
 * first two tests use the codec alone; the others feed a history with live pieces, with one's own
 * commits and with commits told by the room. Open holds lines still being drawn, Posted one's own
 * that the room hasn't told back yet, and Committed those in the room's order. The order of calls
 * matters: a stroke that the room tells after a local undo or clear is not put back.
 */
#include <gmock/gmock.h>

#include "app/classroom/strokes/WhiteboardHistory.h"
#include "base/Text.h"

using namespace Quelt::Whiteboard;
using testing::ElementsAre;
using Bytes = WhiteboardCodec::Bytes;

namespace {

// Strokes lie apart: the points of id 7 run from x 700 on, those of id 21 from 2100. Without a
// group of its own a stroke gets its id as group.
Own<WhiteboardStroke> Draw(int32_t author, int32_t id, size_t points = 3, int32_t group = 0) {
  auto stroke = Make<WhiteboardStroke>();
  stroke->Author = author;
  stroke->Id = id;
  stroke->Group = group ? group : id;
  stroke->Color = {10, 20, 30, 255};
  stroke->Width = 262;
  for (size_t i = 0; i < points; ++i)
    stroke->Points.push_back(WhiteboardStroke::Pack(static_cast<uint16_t>(id * 100 + static_cast<int>(i)), 7));
  return stroke;
}

std::vector<int32_t> Ids(const std::vector<WhiteboardHistory::Line>& lines) {
  std::vector<int32_t> ids;
  for (const auto& line : lines) ids.push_back(line.stroke->Id);
  return ids;
}

// A piece of a stroke that somebody is drawing.
Own<WhiteboardStroke> Hear(WhiteboardHistory& history, const WhiteboardStroke& stroke, int first, int count) {
  WhiteboardLiveHeader header;
  std::vector<uint32_t> points;
  // The piece goes through bytes and back, as it would between two devices. An empty result means
  // that the history had nothing to add to the picture.
  EXPECT_TRUE(WhiteboardCodec::DecodeLive(WhiteboardCodec::EncodeLive(5, stroke, first, count), header, points));
  return history.ApplyLive(stroke.Author, header, points);
}

}  // namespace

// Saved spaces hold strokes, and other programs speak with this one: the bytes never change.
TEST(Strokes, AreTheseBytes) {
  auto stroke = Make<WhiteboardStroke>();
  stroke->Author = 4;
  // Four different bytes in the id, a negative group and a width above 255 make a swapped byte
  // order, a lost sign or a dropped high byte show.
  stroke->Id = 0x01020304;
  stroke->Group = -2;
  stroke->Color = {10, 20, 30, 255};
  stroke->Width = 262;
  stroke->Erase = true;
  stroke->Points = {WhiteboardStroke::Pack({0.5f, 1}), 0x00010002};
  const Bytes kept{1, 4, 3, 2, 1, 254, 255, 255, 255, 10, 20, 30, 255, 6, 1, 1, 2, 0, 0xFF, 0xFF, 0, 0x80, 2, 0, 1, 0};
  EXPECT_EQ(kept, WhiteboardCodec::EncodeStroke(*stroke));
  EXPECT_EQ(
      (Bytes{1, 251, 255, 255, 255, 4, 3, 2, 1, 254, 255, 255, 255, 10, 20, 30, 255, 6, 1, 1, 1, 0, 1, 0, 2, 0, 1, 0}),
      WhiteboardCodec::EncodeLive(-5, *stroke, 1, 9));
  EXPECT_EQ((Bytes{2, 5, 0, 0, 0, 4, 0, 0, 0, 7, 0, 0, 0}), WhiteboardCodec::EncodeUndo(5, 4, 7));
  EXPECT_EQ((Bytes{3, 5, 0, 0, 0}), WhiteboardCodec::EncodeClear(5));
  EXPECT_EQ((Bytes{4, 5, 0, 0, 0, 7, 0, 0, 0}), WhiteboardCodec::EncodeCancel(5, 7));

  // A byte too many at the end doesn't spoil the stroke. The author is handed to the decoder, here
  // 4, and the keys have to match.
  Bytes longer = kept;
  longer.push_back(9);
  const Own<WhiteboardStroke> read = WhiteboardCodec::DecodeStroke(longer, 4);
  ASSERT_TRUE(read);
  EXPECT_EQ(stroke->Key(), read->Key());
  EXPECT_EQ(stroke->Points, read->Points);
  EXPECT_TRUE(read->Erase);
}

TEST(Strokes, ThatMakeNoSenseAreNone) {
  const Bytes good = WhiteboardCodec::EncodeStroke(*Draw(4, 7));
  auto with = [&](size_t at, uint8_t value, size_t size = SIZE_MAX) {
    Bytes bytes = good;
    bytes[at] = value;
    bytes.resize(std::min(size, bytes.size()));
    return bytes;
  };
  for (const Bytes& bad :
       {Bytes{}, with(0, 2), with(1, 0), with(0, 1, 17), with(0, 1, good.size() - 1), with(16, 4), with(17, 4)}) {
    EXPECT_FALSE(WhiteboardCodec::DecodeStroke(bad, 4))
        << Text::Hex({reinterpret_cast<const char*>(bad.data()), bad.size()});
  }
  const Own<WhiteboardStroke> endless = Draw(4, 7, 1000);
  EXPECT_EQ(18u + 4 * 960, WhiteboardCodec::EncodeStroke(*endless).size());

  // Both start out filled, so that the checks below show a failed decode emptying them and not
  // merely leaving them alone.
  WhiteboardLiveHeader header{.Id = 3};
  std::vector<uint32_t> points{1};
  EXPECT_FALSE(WhiteboardCodec::DecodeLive(Bytes(23, 1), header, points));
  EXPECT_EQ(0, header.Id);
  EXPECT_TRUE(points.empty());
  int32_t board = 1;
  for (const Bytes& bad : {Bytes{}, Bytes{3, 1, 1, 1}, Bytes{0, 1, 1, 1, 1}, Bytes{5, 1, 1, 1, 1}}) {
    EXPECT_EQ(WhiteboardOp::None, WhiteboardCodec::Peek(bad, board));
    EXPECT_EQ(0, board);
  }
}

TEST(Strokes, GrowFromThePiecesThatCome) {
  WhiteboardHistory history;
  const Own<WhiteboardStroke> drawn = Draw(4, 7, 40);
  EXPECT_EQ(5u, Hear(history, *drawn, 0, 5)->Points.size());
  // Points 3 to 9 overlap what is there: 3 and 4 are known, 5 to 9 are added, which makes ten.
  EXPECT_EQ(10u, Hear(history, *drawn, 3, 7)->Points.size());
  EXPECT_FALSE(Hear(history, *drawn, 5, 5)) << "nothing new";
  EXPECT_FALSE(Hear(history, *drawn, 20, 5)) << "points between were missed";
  EXPECT_FALSE(Hear(history, *drawn, 10, 5)) << "and stay so";
  EXPECT_FALSE(history.CommitRemote(drawn).again.Empty());
  EXPECT_TRUE(history.Open().empty());
  EXPECT_FALSE(Hear(history, *drawn, 0, 5)) << "it is finished";
  EXPECT_FALSE(history.CommitRemote(drawn).isNew) << "held once";

  // Of one that was seen from its beginning, only the rest is painted.
  const Own<WhiteboardStroke> next = Draw(4, 8, 9);
  Hear(history, *next, 0, 6);
  const auto taken = history.CommitRemote(next);
  EXPECT_TRUE(taken.isNew);
  EXPECT_TRUE(taken.again.Empty());
}

TEST(Strokes, OfOnePersonAreNotEndless) {
  WhiteboardHistory history;
  for (int32_t id = 1; id < 100; ++id) Hear(history, *Draw(4, id), 0, 3);
  EXPECT_EQ(8u, history.Open().size());
  const Own<WhiteboardStroke> endless = Draw(5, 1, 3000);
  for (int first = 0; first < 3000; first += 500) Hear(history, *endless, first, 500);
  EXPECT_LE(history.Open().rbegin()->second->Points.size(), WhiteboardCodec::MaxPointsAccepted);
}

// Whatever each device sees first, all have the strokes in the order in which the room told them.
TEST(Strokes, LieInTheOrderOfTheRoom) {
  WhiteboardHistory mine;
  const Own<WhiteboardStroke> own = Draw(1, 10), undone = Draw(1, 11), theirs = Draw(2, 20), late = Draw(2, 21);
  mine.BeginLocal(own);
  mine.CommitLocal(own, true);
  mine.CommitRemote(theirs);  // the room had it first
  EXPECT_THAT(Ids(mine.Committed()), ElementsAre(20));
  EXPECT_THAT(Ids(mine.Posted()), ElementsAre(10));
  mine.CommitRemote(own);
  EXPECT_THAT(Ids(mine.Committed()), ElementsAre(20, 10));

  // What one takes back at once is not brought back by the room's word of it.
  mine.CommitLocal(undone, true);
  EXPECT_FALSE(mine.UndoLocal(1, 11, true).Empty());
  mine.CommitRemote(undone);
  EXPECT_THAT(Ids(mine.Committed()), ElementsAre(20, 10));
  mine.RemoveGroup(1, 11, true);

  // What comes before one's own clear is cleared, what comes after it stays.
  const Own<WhiteboardStroke> halfSeen = Draw(2, 22);
  Hear(mine, *halfSeen, 0, 2);
  mine.ClearLocal(true);
  EXPECT_FALSE(mine.CommitRemote(halfSeen).again.Empty());
  EXPECT_TRUE(mine.IsEmpty()) << "a line that somebody finished meanwhile is cleared too";
  // The room's word of one's own clear. The stroke above came before it and counts as cleared,
  // though it arrived after ClearLocal; the next one comes later and stays.
  mine.ClearCommitted(true);
  mine.CommitRemote(late);
  EXPECT_THAT(Ids(mine.Committed()), ElementsAre(21));

  // Others clear the board while a line of one's own is on its way.
  const Own<WhiteboardStroke> onTheWay = Draw(1, 12);
  mine.CommitLocal(onTheWay, true);
  mine.ClearCommitted();
  EXPECT_THAT(Ids(mine.Posted()), ElementsAre(12));
  ASSERT_TRUE(mine.LastGroupOf({3, 1}));
  EXPECT_EQ(12, mine.LastGroupOf({3, 1})->number);
  EXPECT_FALSE(mine.LastGroupOf({3}));
}

TEST(Strokes, StayUntilTheRoomHasToldAllAgain) {
  WhiteboardHistory board;
  const Own<WhiteboardStroke> kept = Draw(2, 1), cleared = Draw(2, 21), sent = Draw(1, 10), meanwhile = Draw(1, 11),
                              fresh = Draw(3, 30);
  for (const auto& stroke : {kept, cleared}) board.CommitRemote(stroke);
  board.CommitLocal(sent, true);
  Hear(board, *Draw(2, 22), 0, 3);

  // The old strokes stay in Committed while the room tells its own, and EndReplay swaps them. 1,
  // 30 and 10 were told and take that order, 21 wasn't and goes, and 11 stays posted since it was
  // drawn after the replay began.
  board.BeginReplay();
  for (const auto& stroke : {kept, fresh, sent}) board.CommitRemote(stroke);
  board.CommitLocal(meanwhile, true);
  EXPECT_THAT(Ids(board.Committed()), ElementsAre(1, 21));
  EXPECT_THAT(Ids(board.Posted()), ElementsAre(10, 11));
  const Area again = board.EndReplay(1);
  EXPECT_THAT(Ids(board.Committed()), ElementsAre(1, 30, 10));
  EXPECT_THAT(Ids(board.Posted()), ElementsAre(11));
  EXPECT_TRUE(board.Open().empty());
  // Stroke 1 lies at x 100 to 102 and the others from 1000 on; a left edge beyond 300 thus shows
  // that it was left out.
  EXPECT_GT(again.left, 300) << "what is the same isn't painted again";

  // One that the room had taken, and somebody has cleared since, is gone.
  board.CommitRemote(meanwhile);
  // Unlike 11 above, 12 is posted before the replay begins. Nothing in the replay tells it, so it
  // counts as cleared.
  board.CommitLocal(Draw(1, 12), true);
  board.BeginReplay();
  board.EndReplay(1);
  EXPECT_TRUE(board.IsEmpty());
}
