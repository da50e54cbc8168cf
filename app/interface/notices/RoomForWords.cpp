#include "app/interface/notices/RoomForWords.h"

#include <functional>
#include <utility>

#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "engine/input/Cursor.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

namespace Quelt::UI {

namespace {
struct Now {
  float lower = 0, raised = 0;  // degrees; a share
};
PerRun<Now> now;

// Up to where one sees what stands at these columns of the screen, in pixels: below what stands at its top.
float Ceiling(const Rect& words, Vector2 screen) {
  constexpr float Bars = 0.8f, Air = 0.01f;  // of the screen's height
  float ceiling = screen.y;
  const auto lower = [&](const Rect& piece) {
    if (piece.y > Bars * screen.y && piece.x < words.right() && words.x < piece.right())
      ceiling = std::min(ceiling, piece.y);
  };
  ScreenPieces::Each(ScreenRank::Task, std::ref(lower));
  return ceiling - Air * screen.y;
}

// How far the view may look lower until signs rise behind the bars.
float RoomAboveSigns(float steep) {
  const Vector2 screen = Screen::Size();
  const auto degrees = [&](float y) { return std::atan((2 * y / screen.y - 1) * steep) * ToDegrees; };
  float room = 90;
  for (const Rect& words : WordsInRoom::Signs())
    room = std::min(room, now->lower + degrees(Ceiling(words, screen)) - degrees(words.top()));
  return std::max(room, 0.0f);
}
}  // namespace

// Whoever looks around isn't disturbed, and who points with the middle of the picture goes on pointing at the same
// thing. Above a face, there is still room for a bubble.
float RoomForWords::Lower(const Camera& view, std::optional<float> face, bool isTurned) {
  constexpr float Most = 14, HighestFace = 12, Head = 7, Calm = 2.5f, Least = 0.05f;  // degrees, but Calm: a second
  const float covered = std::exchange(*covered_, 0);
  if (isTurned || (covered == 0 && now->lower == 0)) return now->lower;
  const float half = view.fieldOfView / 2, steep = std::tan(half * ToRadians);
  float wanted = 0;
  if (covered > 0 && !Cursor::Locked() && !QueltMotion::Reduced()) {
    const float foot = std::atan((1 - 2 * covered) * steep) * ToDegrees;
    wanted = std::min(half - foot, Most);
    if (face) wanted = std::clamp(HighestFace - *face, 0.0f, wanted);
    const float forFace = face ? std::clamp(Head - foot - *face, 0.0f, wanted) : 0;
    wanted = std::clamp(RoomAboveSigns(steep), forFace, wanted);
  }
  now->lower += (wanted - now->lower) * Clamp01(Clock::Delta() * Calm);
  if (std::abs(wanted - now->lower) < Least) now->lower = wanted;
  now->raised = std::tan(now->lower * ToRadians) / steep / 2;
  return now->lower;
}

float RoomForWords::Raised() { return now->raised; }

}  // namespace Quelt::UI
