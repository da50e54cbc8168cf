/*
 * Measures how much of a plate in the room can't be read on the screen, by testing 24 dots spread
 * evenly over the area it takes there.
 */
#include "app/activity/characters/SpeechInView.h"

#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/RoomForWords.h"
#include "app/people/pointing/QueltViewer.h"

namespace Quelt::Creator {

namespace {
float HiddenShare(const Box& part) {
  constexpr int Columns = 8, Rows = 3;
  constexpr float Dot = 0.0005f;
  const Camera* camera = QueltViewer::Camera();
  const std::optional<Rect> seen = camera ? UI::ClearOfCards::AreaOf(part, *camera) : std::nullopt;
  // Without a camera or an area on the screen, all of it counts as hidden.
  if (!seen) return 1;
  const float raised = UI::RoomForWords::Raised();  // without a subtitle, one would no longer see what lies below
  int hidden = 0;
  for (int i = 0; i < Columns * Rows; ++i) {
    const Vector2 at{seen->x + seen->width * (static_cast<float>(i % Columns) + 0.5f) / Columns,
                     seen->y + seen->height * (static_cast<float>(i / Columns) + 0.5f) / Rows};
    // A dot is lost beyond the screen, below the raised edge, or under a card: 3 of 24 give 0.125.
    hidden += !Rect{0, raised, 1, 1 - raised}.Contains(at) ||
              !UI::ClearOfCards::ShowsRoom({at.x, at.y, Dot, Dot}, UI::ScreenPlace::Conversation);
  }
  return static_cast<float>(hidden) / (Columns * Rows);
}
}  // namespace

float SpeechInView::Hidden(const Box& plate, const Box& name) {
  return std::max(HiddenShare(plate), name.node().shown() ? HiddenShare(name) : 0);
}

}  // namespace Quelt::Creator
