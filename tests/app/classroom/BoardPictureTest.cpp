/*
 * Paints strokes into pictures and compares their pixels, so that a board looks the same to
 * everybody, whatever way its strokes arrived. Board stands for what one person sees: Hear passes
 * on a part of a line still being drawn, Finish the complete stroke, and both ask the history
 * first and the picture after it. Look paints for a given time and reads the pixels back. Times
 * are plain numbers handed in, and they go up within a board, because lines heard live grow with
 * time.
 */
#include <gtest/gtest.h>

#include "app/classroom/boards/BoardPicture.h"
#include "engine/device/Device.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Whiteboard;

namespace {

Own<WhiteboardStroke> Line(int32_t author, int32_t id, Vector2 from, Vector2 to, Ink ink, bool erase = false) {
  auto stroke = Make<WhiteboardStroke>();
  stroke->Author = author;
  stroke->Id = stroke->Group = id;
  stroke->Color = ink;
  stroke->Width = 2000;
  stroke->Erase = erase;
  // Makes 21 points, since both ends are included. Hear copies from this list, so from + count may
  // not exceed 21.
  for (int i = 0; i <= 20; ++i)
    stroke->Points.push_back(WhiteboardStroke::Pack(Lerp(from, to, static_cast<float>(i) / 20)));
  return stroke;
}

constexpr Ink Red{214, 40, 40, 255}, Blue{25, 90, 215, 255};

struct BoardPictureTest : testing::Test {
  struct Board {
    explicit Board(std::vector<Own<WhiteboardStroke>> background = {}) : background(std::move(background)) {
      history.SetSides(1, 0.5f);
      // The parameter of the same name has been moved from by now and is empty; the strokes are in
      // the member.
      picture.AgainAll(this->background);
    }
    Pixels Look(double now = 1000) {
      picture.Paint(now);
      return Device::Read(*picture.target());
    }
    void Hear(const Own<WhiteboardStroke>& stroke, int from, int count, double now) {
      WhiteboardLiveHeader header{stroke->Id, stroke->Group, stroke->Color, stroke->Width, stroke->Erase, from};
      const auto first = stroke->Points.begin() + from;
      if (auto grown = history.ApplyLive(stroke->Author, header, {first, first + count}))
        picture.Grow(grown, true, now);
    }
    void Finish(const Own<WhiteboardStroke>& stroke, double now) {
      // A stroke that is not new to the history is left as it is. One that is still growing gets
      // its remaining points and grows on, while one never heard live is added whole.
      if (!history.CommitRemote(stroke).isNew) return;
      picture.IsGrowing(stroke->Key()) ? picture.Grow(stroke, true, now) : picture.Add(stroke);
    }
    WhiteboardHistory history;
    BoardPicture picture{{2, 1}, 512, history};
    std::vector<Own<WhiteboardStroke>> background;
  };
  Stage stage;
};

}  // namespace

TEST_F(BoardPictureTest, LooksTheSameHoweverItsStrokesCame) {
  const auto red = Line(1, 1, {0.1f, 0.1f}, {0.9f, 0.9f}, Red), blue = Line(2, 2, {0.1f, 0.9f}, {0.9f, 0.1f}, Blue),
             wiped = Line(3, 3, {0.2f, 0.5f}, {0.8f, 0.5f}, {}, true);
  const std::vector<Own<WhiteboardStroke>> squares{Line(0, -1, {0, 0.5f}, {1, 0.5f}, {200, 200, 200, 255})};
  // One came late, and has all at once.
  Board late(squares);
  for (const auto& stroke : {blue, red, wiped}) late.Finish(stroke, 1);
  const Pixels once = late.Look();

  // One saw them grow, across each other.
  Board live(squares);
  live.Look(1);
  live.Hear(red, 0, 12, 1);
  live.Hear(wiped, 0, 11, 1);
  live.Look(1.04);
  live.Hear(blue, 0, 15, 1.08);
  live.Look(1.1);
  // Red now has 12 + 5 = 17 of its 21 points; the last four come only with Finish.
  live.Hear(red, 12, 5, 1.16);
  // Red was heard first, but blue is finished first, as on the late board. That order decides
  // which ink lies on top where they cross.
  live.Finish(blue, 1.2);
  live.Look(1.21);
  live.Finish(red, 1.3);
  live.Finish(wiped, 1.31);
  live.Look(1.32);
  EXPECT_TRUE(once.rgba == live.Look(2).rgba);

  // One drew the red line, which the room had after the blue one.
  Board own(squares);
  own.history.CommitLocal(red, true);
  own.picture.Grow(red, false, 1);
  own.Look(1);
  own.Finish(blue, 1.1);
  own.Look(1.1);
  // The room has red after blue, so red must end on top here too, although it was drawn first.
  own.Finish(red, 1.2);
  own.Finish(wiped, 1.2);
  EXPECT_TRUE(once.rgba == own.Look(2).rgba);

  // A line that is undone leaves no trace.
  const auto more = Line(1, 9, {0.5f, 0}, {0.5f, 1}, Red);
  live.Finish(more, 3);
  EXPECT_FALSE(once.rgba == live.Look(3).rgba);
  live.picture.Again(live.history.RemoveGroup(1, 9));
  EXPECT_TRUE(once.rgba == live.Look(4).rgba);

  // Erasers and clearing bring back what lies under the ink.
  live.picture.Again(live.history.ClearCommitted());
  const Pixels clear = live.Look(5);
  EXPECT_TRUE(Board(squares).Look().rgba == clear.rgba);
  // The picture is 512 by 256, so this is its centre, on the grey line of the background. In the
  // picture before clearing, the eraser went over the same spot.
  EXPECT_EQ(200, clear.At(256, 128)[0]);
  EXPECT_EQ(200, once.At(256, 128)[0]);
  EXPECT_EQ(255, clear.At(256, 20)[0]);
}

TEST_F(BoardPictureTest, IsAsFineAsItsBoardIsLarge) {
  // The longer side gets the full count and the other follows in proportion, rounded down: 1024 *
  // 0.2 / 2 = 102.4 gives 102. It never falls below 16, where 1000 to 1 would give 2, and a side
  // of zero gives a square.
  const struct {
    Vector2 size;
    int longest, width, height;
  } cases[]{{{4, 1}, 2048, 2048, 512},
            {{0.2f, 2}, 1024, 102, 1024},
            {{100, 1}, 2048, 2048, 20},
            {{1000, 1}, 2048, 2048, 16},
            {{1, 0}, 512, 512, 512}};
  for (const auto& one : cases) {
    const BoardPicture picture(one.size, one.longest, WhiteboardHistory());
    EXPECT_EQ(one.width, picture.target()->width()) << one.size.x;
    EXPECT_EQ(one.height, picture.target()->height()) << one.size.x;
  }
}

TEST_F(BoardPictureTest, LinesOfOthersGrowEvenly) {
  Board board;
  const auto line = Line(2, 2, {0.1f, 0.5f}, {0.9f, 0.5f}, Red);
  auto length = [&](double now) {
    const Pixels seen = board.Look(now);
    int dark = 0;
    // Red ink has 40 in its green channel and the blank board 255, so anything under 128 is ink.
    for (int x = 0; x < seen.width; ++x) dark += seen.At(x, seen.height / 2)[1] < 128;
    return dark;
  };
  length(0.9);
  board.Hear(line, 0, 21, 1);
  // All points arrive together at 1 but are shown over about 0.08, so 0.02 later a quarter is
  // there and 0.04 later half. The three are measured from left to right, in the order of their
  // times.
  const int quarter = length(1.02), half = length(1.04), whole = length(1.08);
  EXPECT_NEAR(0.25, static_cast<double>(quarter) / whole, 0.1);
  EXPECT_NEAR(0.5, static_cast<double>(half) / whole, 0.1);
}
