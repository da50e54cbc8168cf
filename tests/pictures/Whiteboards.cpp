/*
 * Fills the studio's first whiteboard with computed strokes and photographs it, alone with one
 * other person or behind five. The others are moved on only by their Pump, so the waits call it in
 * a condition that always answers false and thereby last their full time. The board and its desk
 * must both exist before anything is drawn.
 */
#include "app/classroom/boards/WhiteboardDesk.h"
#include "app/network/Multiplayer.h"
#include "app/people/arriving/Stroller.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/engine/HiddenDisplay.h"

using namespace Quelt::Whiteboard;

namespace {

// A lesson's worth of lines: an orbit, its planets, arrows and underlined words.
void Fill(QueltWhiteboard& board) {
  WhiteboardWriter pen;
  // "at" turns a share from 0 to 1 into a point on the board, itself given in shares of its width
  // and height. Both ends are drawn, so 60 steps make 61 points and a circle closes.
  const auto line = [&](int ink, float metres, auto at, int steps = 60) {
    pen.Begin(board, WhiteboardDesk::Inks[static_cast<size_t>(ink)].ink, board.WidthFor(metres), false);
    for (int i = 0; i <= steps; ++i) pen.Add(at(static_cast<float>(i) / static_cast<float>(steps)));
    pen.Lift();
  };
  const auto round = [](Vector2 middle, float across, float up) {
    // Captured by value, because the returned function outlives the parameters of this one.
    return [=](float share) {
      const float angle = share * 2 * Pi;
      return middle + Vector2{std::cos(angle) * across, std::sin(angle) * up};
    };
  };
  const Vector2 sun{0.32f, 0.45f};
  for (float size : {0.02f, 0.035f, 0.05f}) line(4, 0.02f, round(sun, size, size * 1.7f));
  for (int i = 0; i < 4; ++i) {
    const float wide = 0.1f + 0.05f * static_cast<float>(i), high = wide * 1.1f,
                angle = 0.7f + 1.5f * static_cast<float>(i);
    line(0, 0.005f, round(sun, wide, high), 120);
    // The planet uses the same radii as its orbit and so lies on it: for the last, 0.25 across and
    // 0.275 up, at an angle of 5.2.
    const Vector2 planet = sun + Vector2{std::cos(angle) * wide, std::sin(angle) * high};
    line(1 + i % 3, 0.016f, round(planet, 0.008f, 0.0135f));
  }
  // Handwriting, as far as waves can tell.
  for (int row = 0; row < 9; ++row) {
    // Every third row ends early, as a paragraph does: at 0.818 instead of 0.95.
    const float y = 0.86f - 0.085f * static_cast<float>(row), end = 0.62f + 0.33f * (row % 3 == 2 ? 0.6f : 1.0f);
    line(
        row == 0 ? 2 : 0, row == 0 ? 0.012f : 0.006f,
        [=](float share) {
          const float x = Lerp(0.62f, end, share);
          // The fast wave makes letters, and the slow one scales them between 0.2 and 1 to suggest
          // words. The row shifts the slow wave, so that lines differ. A full row holds nearly 14
          // fast waves, which 220 steps draw with about 16 points each.
          return Vector2{x,
                         y + 0.014f * std::sin(x * 260) * (0.6f + 0.4f * std::sin(x * 61 + static_cast<float>(row)))};
        },
        220);
  }
  line(2, 0.008f, [](float share) { return Vector2{Lerp(0.62f, 0.95f, share), 0.82f + 0.004f * std::sin(share * 9)}; });
  line(3, 0.012f, [](float share) { return Vector2{Lerp(0.08f, 0.2f, share), Lerp(0.85f, 0.62f, share * share)}; });
  line(
      3, 0.012f,
      [](float share) {
        // The arrow's head is one stroke through the tip at 0.2, 0.62, where the shaft ends. With
        // 20 steps the tenth falls exactly on the tip, which keeps it sharp.
        return share < 0.5f ? Lerp(Vector2{0.17f, 0.7f}, Vector2{0.2f, 0.62f}, share * 2)
                            : Lerp(Vector2{0.2f, 0.62f}, Vector2{0.155f, 0.64f}, share * 2 - 1);
      },
      20);
}

void Draw(bool phone) {
  const HiddenDisplay display;
  Visitor mila;
  Picture::OnDevice(phone);
  if (!mila.EnterReadyMade("Studio") || !mila.Appear()) return;
  if (!mila.Until([] { return !QueltWhiteboard::All->empty() && WhiteboardDesk::Instance; })) return;
  QueltWhiteboard& board = *QueltWhiteboard::All->front();
  // "facing" points from the board into the room, so the visitor stands 1.9 m before it, and the
  // heading below looks back at its middle.
  const Vector3 middle = board.ToWorld({0.5f, 0.5f}), at = middle + board.Frame().facing * 1.9f;
  const float heading = std::atan2(middle.x - at.x, middle.z - at.z) * ToDegrees;
  Stand(mila, {at.x, 0.05f, at.z}, heading);
  const auto jonas = Make<Stroller>("Jonas", 2);
  jonas->pose.position = middle + board.Frame().facing * 0.8f - board.Frame().across.Unit() * 1.1f;
  // The middle of the board hangs above the floor, so the height taken from it is put back to
  // zero.
  jonas->pose.position.y = 0;
  jonas->pose.heading = heading + 150;
  jonas->Follow(Multiplayer::Client());
  const auto save = [&](const std::string& name, double seconds) {
    mila.Until([&] { return jonas->Pump(), false; }, seconds);
    Picture::Shoot("whiteboard-" + name + (phone ? "-phone.png" : ".png"));
  };
  // The order tells the story: the board is still empty for the first picture, filled for the
  // second, and entered at the desk for the third.
  save("prompt", 4);
  Fill(board);
  save("full", 1);
  WhiteboardDesk::Instance->Enter(board);
  save("drawing", 6);
}

}  // namespace

PICTURE("whiteboard") { Draw(false); }
PICTURE("whiteboard-phone") { Draw(true); }

// Five people stand before a board: where their names hang, and what of the screen keeps off what is written there.
PICTURE("before-board") {
  const HiddenDisplay display;
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterReadyMade("Studio") || !mila.Appear()) return;
  if (!mila.Until([] { return !QueltWhiteboard::All->empty() && WhiteboardDesk::Instance; })) return;
  QueltWhiteboard& board = *QueltWhiteboard::All->front();
  Fill(board);
  const Vector3 middle = board.ToWorld({0.5f, 0.5f}), facing = board.Frame().facing;
  const float heading = std::atan2(-facing.x, -facing.z) * ToDegrees;
  std::vector<Own<Stroller>> others;
  for (const char* name : {"Jonas", "Inès", "Leo", "Marguerite", "Tom"}) {
    // Counted before the person is added, so it runs from 0 to 4: from 0.9 to 1.7 m before the
    // board, and from -1.2 to 1.2 m along it. The numbers given to the strollers run from 2 to 6.
    const auto place = static_cast<float>(others.size());
    others.push_back(Make<Stroller>(name, static_cast<int>(others.size()) + 2));
    others.back()->pose.position =
        middle + facing * (0.9f + 0.2f * place) + board.Frame().across.Unit() * (0.6f * (place - 2));
    others.back()->pose.position.y = 0;
    others.back()->pose.heading = heading + 180;
    others.back()->Follow(Multiplayer::Client());
  }
  // The nearer spot, at 1.8 m, is just behind the farthest of the five, who stands at 1.7 m.
  for (const float away : {6.0f, 1.8f}) {
    const Vector3 at = middle + facing * away;
    Stand(mila, {at.x, 0.05f, at.z}, heading);
    mila.Until(
        [&] {
          for (const Own<Stroller>& one : others) one->Pump();
          return false;
        },
        6);
    Picture::Shoot(away > 4 ? "before-board-far.png" : "before-board-near.png");
  }
  mila.GoHome();
}
