// What one sees of a hunt in the space: its marker, for those who make it, checks over what was found, and a ring
// around the nearest thing when nobody has found anything for a while.
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/items/ItemVisuals.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/CreatorBillboard.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

// A ring that breathes.
class HuntHintPulse final : public Component {
 public:
  void SetRadius(float radius) {
    // Called again and again while the hint shows, so the ring is rebuilt only when the radius
    // changes by 0.01 or more. The first call always builds it, as there is no ring yet.
    if (ring_ && std::abs(radius - radius_) < 0.01f) return;
    if (ring_) DestroyNow(*ring_);
    radius_ = radius;
    ring_ = CreatorMarkers::Ring(node(), radius, 0.06f,
                                 CreatorMarkers::Theme(ColorRole::Accent, {0, 1, 1, 1}).WithAlpha(0.8f));
  }
  void OnFrame() override {
    // The size swings between 0.92 and 1.08, about once in 2.1 seconds. Height is left at 1, so
    // the ring only grows sideways.
    const float size = 1 + 0.08f * static_cast<float>(std::sin(3 * Clock::RealTime()));
    node().SetLocalScale({size, 1, size});
  }

 private:
  Ref<Node> ring_;
  float radius_ = -1;
};

Node& MakeCheck() {
  // The canvas is laid out in its own units and then scaled down: 100 units at 0.003 make a mark
  // 0.3 wide in the space.
  constexpr float Units = 0.003f, Width = 100, IconSize = 64;
  Node& mark = Scenes::Active().Add("HuntCheck");
  mark.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.textSharpness = 4;
  });
  mark.Add<EditExcludeFromBounds>();
  mark.Add<CreatorBillboard>([](CreatorBillboard& made) {
    made.outOfFilms = true;
    made.letters = 0.75f * IconSize;
  });
  mark.Need<Box>().SetSize({Width, Width});
  mark.SetLocalScale(One * Units);
  Image& plate = UI::QueltUIFactory::Panel(mark, "Plate", ColorRole::Success, Width / 2);
  UI::QueltUIFactory::Stretch(plate.box());
  Image& icon = CreatorUI::Icon(plate, "check", IconSize, ColorRole::TextOnAccent);
  icon.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  return mark;
}

// A find by tag carries the placement's id after its last colon; any other find is the id itself.
// Should there be no colon, rfind gives npos, and adding 1 wraps to 0, so the whole text is
// returned.
std::string_view PlacementOf(std::string_view find) {
  return find.starts_with(ItemUnit::TagPrefix) ? find.substr(find.rfind(':') + 1) : find;
}

}  // namespace

void QueltHunt::LookAfterAll() {
  const bool editing = EditMode::IsOn();
  for (QueltHunt* hunt : Present()) hunt->LookAfter(editing);
}

void QueltHunt::LookAfter(bool editing) {
  if (editing)
    hidden_->reset();
  else if (!*hidden_)
    *hidden_ = std::make_unique<Absence>(node());
  // ran_ holds the state of the call before, so the clock for hints restarts only on the step from
  // not running to running. This has to happen before ShowHint, or a hunt that starts late could
  // show its ring at once.
  const bool runs = Running();
  if (!std::exchange(ran_, runs) && runs) lastFind_ = Clock::RealTime();  // before that, nobody looked for anything
  if (runs && !done_) HearProgress();
  ShowMarks(runs);
  ShowHint();
}

// Over things that are there: what somebody carries away has none, and nothing while one edits. In a new session,
// everything is to be found again.
void QueltHunt::ShowMarks(bool runs) {
  constexpr float Above = 0.3f;  // metres
  // Drops marks whose find is no longer in the list, whose node is gone, or all of them when the
  // block wants none. This runs before the early return below, so switching marks off also removes
  // those on show.
  std::erase_if(marks_, [&](const auto& known) {
    const auto& [find, mark] = known;
    const bool stays = mark && block().marks && std::ranges::count(mine_.found, find);
    if (mark && !stays) Destroy(*mark);
    return !stays;
  });
  if (!block().marks) return;
  for (const std::string& find : mine_.found) {
    const QueltItem* item = QueltItem::Find(PlacementOf(find));
    const bool there = runs && item && item->ShownForMe();
    // The entry may hold no node: a mark is made only once its item is there to be seen. Later it
    // is hidden rather than destroyed, and shown again when the item comes back.
    Ref<Node>& mark = marks_[find];
    if (!mark && there) mark = MakeCheck();
    if (!mark) continue;
    mark->SetActive(there);
    if (!there) continue;
    const Bounds bounds = ItemVisuals::BoundsOf(item->node());
    mark->SetPosition({bounds.center().x, bounds.max.y + Above, bounds.center().z});
  }
}

void QueltHunt::ShowHint() {
  constexpr float Raised = 0.03f, Around = 0.25f;  // metres
  const std::optional<Vector3> feet = MyFeet();
  const bool wanted =
      feet && block().hintAfter > 0 && Running() && !IsDone() && Clock::RealTime() - lastFind_ >= block().hintAfter;
  const QueltItem* nearest = nullptr;
  float least = std::numeric_limits<float>::max();
  // When no hint is wanted the loop gets an empty span, so feet is read only where it has a value
  // and nearest stays null, which hides the ring below.
  for (const QueltItem* item : wanted ? std::span(QueltItem::Present()) : std::span<QueltItem* const>()) {
    const float away = Distance(item->node().position(), *feet);
    // FindFor gets what was found already, and an empty answer means that this item would add
    // nothing. The comparison of distances comes first and spares most of the other checks.
    if (away >= least || !item->ShownForMe() || FindFor(item->Unit(), mine_.found).empty()) continue;
    nearest = item;
    least = away;
  }
  if (!nearest) {
    if (hint_) hint_->SetActive(false);
    return;
  }
  if (!hint_) {
    hint_ = Scenes::Active().Add("HuntHint");
    hint_->Add<EditExcludeFromBounds>();
    hint_->Add<HuntHintPulse>();
  }
  const Bounds bounds = ItemVisuals::BoundsOf(nearest->node());
  hint_->SetPosition({bounds.center().x, bounds.min.y + Raised, bounds.center().z});
  // The ring clears the longer side of the item by 0.25: an item of 1 by 0.4 gets a radius of 0.5
  // + 0.25 = 0.75.
  hint_->Need<HuntHintPulse>().SetRadius(std::max(bounds.size().x, bounds.size().z) / 2 + Around);
  hint_->SetActive(true);
}

}  // namespace Quelt::Creator
