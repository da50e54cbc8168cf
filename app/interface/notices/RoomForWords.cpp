#include "app/interface/notices/RoomForWords.h"

#include <utility>

#include "app/interface/kit/QueltMotion.h"
#include "engine/input/Cursor.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace Quelt::UI {

namespace {
struct Now {
  float lower = 0, raised = 0;  // degrees; a share
};
PerRun<Now> now;
}  // namespace

// Whoever looks around isn't disturbed, and who points with the middle of the picture goes on pointing at the same
// thing. Above a face, there is still room for a bubble.
float RoomForWords::Lower(const Camera& view, std::optional<float> face, bool isTurned) {
  constexpr float Most = 14, HighestFace = 12, Calm = 2.5f, Least = 0.05f;  // degrees, but Calm: a second
  const float covered = std::exchange(*covered_, 0);
  if (isTurned || (covered == 0 && now->lower == 0)) return now->lower;
  const float half = view.fieldOfView / 2, steep = std::tan(half * ToRadians);
  float wanted = 0;
  if (covered > 0 && !Cursor::Locked() && !QueltMotion::Reduced()) {
    wanted = std::min(half - std::atan((1 - 2 * covered) * steep) * ToDegrees, Most);
    if (face) wanted = std::clamp(HighestFace - *face, 0.0f, wanted);
  }
  now->lower += (wanted - now->lower) * Clamp01(Clock::Delta() * Calm);
  if (std::abs(wanted - now->lower) < Least) now->lower = wanted;
  now->raised = std::tan(now->lower * ToRadians) / steep / 2;
  return now->lower;
}

float RoomForWords::Raised() { return now->raised; }

}  // namespace Quelt::UI
