// Steps of a play-through: to stand somewhere, use, click and talk.
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/links/agents/play/QueltMcpPlayTest.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Numbers.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

using namespace Quelt::Creator;

namespace Quelt::Mcp {

namespace {

std::string Metres(float length) { return Numbers::Format(length, "0.0") + " m"; }

// Parts of type T of the element itself, and not of another one that hangs under it.
template <class T>
std::vector<T*> PartsOf(const RuntimeMadeObject& element, bool hidden) {
  std::vector<T*> parts = element.node().AllBelow<T>(hidden);
  std::erase_if(parts, [&](const T* part) { return !RuntimeMadeObject::Holds(element.node(), *part); });
  return parts;
}

// Body and orbit camera get the same heading, in degrees; with the body alone turned, the camera
// would keep looking along its old xDeg.
void Turn(Node& player, float heading) {
  player.SetRotation(Quaternion::Around(Up, heading));
  if (CameraOrbit* view = CameraOrbit::Current()) view->xDeg = heading;
}

// The first thing between the eye and the middle of the element; empty if nothing is.
std::string FirstBefore(const RuntimeMadeObject& element) {
  constexpr float HeadHeight = 1.6f;  // metres
  const Node* viewer = QueltViewer::Eye();
  const Vector3 eye = viewer ? viewer->position() : PlayerMovement::Instance()->node().position() + Up * HeadHeight;
  const Vector3 way = QueltSight::DrawnArea(&element.node()).center() - eye;
  auto hits = Physics::CastAll({eye, way}, way.Length(), {Physics::Filter::All, Physics::Filter::Pass});
  // The loop answers with the first hit that counts, so the hits have to run from near to far.
  std::ranges::sort(hits, {}, &Physics::Hit::distance);
  for (const Physics::Hit& hit : hits) {
    const Node& met = hit.collider->node();
    if (met.Above<PlayerNetworkSetup>() || QueltWorldClicks::Passes(*hit.collider)) continue;
    const auto* other = met.Above<RuntimeMadeObject>();
    // Once the ray has met the element itself, whatever lies farther along can't be in front of
    // it.
    if (other == &element) return "";
    return other && !other->objectApiID.empty() ? other->objectApiID + " (" + met.name + ")" : met.name;
  }
  return "";
}

}  // namespace

RuntimeMadeObject* QueltMcpPlayTest::Placed(const std::string& id) {
  return id.empty() ? nullptr : RuntimeMadeObject::WithId(id);
}

QueltMcpPlayTest::Outcome QueltMcpPlayTest::NotHere(const std::string& id) {
  return {false, "No object " + id + " in the room."};
}

void QueltMcpPlayTest::Face(Vector3 point) {
  Node& player = PlayerMovement::Instance()->node();
  Vector3 way = point - player.position();
  way.y = 0;
  // Within 1 cm sideways (0.01 squared is 0.0001) there is no direction to take, so the heading
  // stays as it is.
  if (way.LengthSquared() < 0.0001f) return;
  // Measured from +z toward +x: a point at x 1, z 0 gives 90, one at x -1, z 0 gives -90, which
  // becomes 270.
  const float heading = std::atan2(way.x, way.z) * ToDegrees;
  Turn(player, heading < 0 ? heading + 360 : heading);
}

Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Teleport(Json step) {
  constexpr float Above = 0.05f, Near = 1, LongestSettle = 60;  // metres, seconds
  const Json& pos = PartOf(step, "pos");
  std::vector<float> to;
  for (const Json& value : pos.is_array() ? pos : Json::array()) {
    const auto number = static_cast<float>(AsNumber(value).value_or(NAN));
    if (std::isfinite(number)) to.push_back(number);
  }
  // Both sizes count: if one entry of four gives no finite number, three numbers are left, yet the
  // step must not take them for x, y and z.
  if (to.size() != 3 || pos.size() != 3) co_return Outcome{false, "tp needs pos [x, y, z]."};
  const Vector3 target{to[0], to[1] + Above, to[2]};
  PlayerMovement& player = *PlayerMovement::Instance();
  player.changeMyPosition(target);
  Turn(player.node(), NumberOf(step, "yaw", player.node().rotation().ToEuler().y));
  // Even a settle of 0 waits one frame, as Wait does; more than 60 s is cut to 60.
  co_await Seconds(std::clamp(NumberOf(step, "settle", 1.2f), 0.0f, LongestSettle));
  // Measured once the body has settled, and sideways only, so a drop to the floor doesn't fail the
  // step. 0.8 m off still passes; 1.5 m is reported.
  Vector3 away = PlayerMovement::Instance()->node().position() - target;
  away.y = 0;
  if (away.Length() < Near) co_return Outcome();
  co_return Outcome{false,
                    "Pushed " + Metres(away.Length()) + " away from where it was put: something solid is there."};
}

Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Use(std::string id) {
  constexpr double PromptWithin = 2;
  const RuntimeMadeObject* element = Placed(id);
  if (!element) co_return NotHere(id);
  auto uses = PartsOf<QueltInteractable>(*element, false);
  std::erase_if(uses, [](const QueltInteractable* use) { return !use->ActiveAndEnabled(); });
  // With no prompt to press, the step falls back to a click, and Click's outcome and cause are the
  // answer.
  if (uses.empty()) co_return co_await Click(id);
  // An element can carry several prompts: one on a control or a character goes first, else the
  // first found.
  const auto main = std::ranges::find_if(uses, [](const QueltInteractable* use) {
    return use->node().Get<QueltControl>() || use->node().Get<QueltCharacter>();
  });
  const Ref<QueltInteractable> use = main == uses.end() ? uses[0] : *main;
  Face(use->node().position());
  const double until = Clock::RealTime() + PromptWithin;
  while (use && !use->IsShowing() && Clock::RealTime() < until) co_await Seconds(0);
  // The object can be destroyed while the prompt is awaited; the Ref then tests false, which also
  // ends the loop above.
  if (!use) co_return NotHere(id);
  // Noted before the press, since the prompt may be gone afterwards and the outcome depends on
  // what was seen.
  const bool showed = use->IsShowing();
  if (showed)
    use->Use();
  else
    use->Interacted();
  co_await Seconds(1);
  if (showed) co_return Outcome();
  co_return Outcome{true,
                    "Its prompt did not show from where the step stood, turned toward it (too far, hidden, or not "
                    "allowed for this person); it was used directly."};
}

Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Click(std::string id) {
  const Ref<RuntimeMadeObject> element = Placed(id);
  if (!element) co_return NotHere(id);
  const auto fail = [](const char* cause, std::string why) {
    run_->cause = cause;
    return Outcome{false, std::move(why)};
  };
  // Hidden parts are included here, unlike in Use, so that WhyNoPress can say why a listener takes
  // no click instead of the element seeming to have none.
  auto listeners = PartsOf<WorldPointerListener>(*element, true);
  std::erase_if(listeners, [](const WorldPointerListener* one) { return !one->HasClick(); });
  if (listeners.empty())
    co_return fail("not_listening", "Nothing listens to clicks on " + id +
                                        ": no page has a click trigger on it, or the page is not running.");
  const auto free = std::ranges::find_if(listeners, [](auto* one) { return one->WhyNoPress().empty(); });
  if (free == listeners.end()) {
    if (listeners.back()->WhyNoPress() == "switched_off")
      co_return fail("switched_off", id + " is switched off for this person (a script made it unusable).");
    co_return fail("not_clickable", id + " cannot be clicked now: it has no collider that is on, or a picture or film "
                                         "fills the screen.");
  }
  const Ref<WorldPointerListener> listener = *free;
  const float reach = listener->ReachMetres(), away = listener->DistanceToMe();
  // A reach of 0 or less sets no limit. With a reach of 3 m, someone 4.5 m away is turned down.
  if (reach > 0 && away > reach)
    co_return fail("too_far", "Too far to click " + id + ": " + Metres(away) + " away, it must be within " +
                                  Metres(reach) + ". tp closer first.");
  // The turn comes before InFront, which can only find the element visible once the view points at
  // it.
  Face(QueltSight::DrawnArea(&element->node()).center());
  const std::string before = co_await InFront(element);
  if (!before.empty())
    co_return fail("hidden", "Something is in front of " + id + " from where the step stands: " + before +
                                 ". tp to where it can be seen.");
  // InFront also gives an empty text when the element has vanished, so an empty answer alone
  // doesn't mean there is still something to press.
  if (!listener) co_return NotHere(id);
  listener->UseFromPrompt();
  co_await Seconds(1);
  co_return Outcome();
}

Task<std::string> QueltMcpPlayTest::InFront(Ref<RuntimeMadeObject> element) {
  constexpr double Patience = 1.5;  // the view turns there first
  const double until = Clock::RealTime() + Patience;
  while (element && !QueltSight::Visible(&element->node(), QueltSight::DrawnArea(&element->node()))) {
    // Asked only when time is up: the ray is for naming the obstacle. If it meets none, the text
    // is empty and Click goes ahead.
    if (Clock::RealTime() >= until) co_return FirstBefore(*element);
    co_await Seconds(0);
  }
  co_return "";
}

Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Talk(std::string id, int pick) {
  const auto current = [] { return QueltDialogues::Current() ? QueltDialogues::Current()->RunId : ""; };
  const auto goesOn = [] {
    return QueltDialogues::Current() && QueltDialogues::Current()->State() != DialogueRun::Phase::Ended;
  };
  // A run still going on gives an empty before, so its id counts as new and Dialogue plays it on.
  // One that ended as r1 gives r1, and only another id counts as started.
  const std::string before = goesOn() ? "" : current();  // one that is over may still be there
  const Outcome used = co_await Use(id);
  if (!used.ok) co_return used;
  if (current() == before) co_await Seconds(1);
  if (current() == before) co_return Outcome{true, "No conversation started."};
  co_return co_await Dialogue(pick);
}

Task<QueltMcpPlayTest::Outcome> QueltMcpPlayTest::Dialogue(int pick) {
  using Phase = DialogueRun::Phase;
  constexpr double Longest = 90;  // seconds
  const double until = Clock::RealTime() + Longest;
  // The count is of rounds 0.4 s apart, including those in which nothing could be pressed.
  for (int steps = 0; Clock::RealTime() < until; ++steps) {
    DialogueRun* talk = QueltDialogues::Current();
    if (!talk || talk->State() == Phase::Ended)
      co_return Outcome{true, std::to_string(steps) + " steps of conversation."};
    if (talk->State() == Phase::Line) {
      talk->Continue();
    } else if (talk->State() == Phase::Choosing && !talk->Offered().empty()) {
      // The same pick serves each choice and is kept within what is offered: of three options, 7
      // takes the last (index 2), -1 the first.
      const int last = static_cast<int>(talk->Offered().size()) - 1;
      talk->Pick(std::string(talk->Offered()[static_cast<size_t>(std::clamp(pick, 0, last))]->id));
    }
    co_await Seconds(0.4);
  }
  co_return Outcome{false, "The conversation did not end within 90 s."};
}

}  // namespace Quelt::Mcp
