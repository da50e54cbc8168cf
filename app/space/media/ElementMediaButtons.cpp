/*
 * Takes over the buttons that come with a film or a sound, gives Listen and Stop a new look and a
 * new click, and lays the wanted ones out in a row. Wear drives it: Find gathers the buttons again
 * when the tree has changed, then Wear switches them on or off, and LayOut places those that are
 * on. A click on Listen that starts the media notes the time in startedAt_, from which Failed
 * tells whether somebody here still waits for it. On mobile devices, OnLateFrame also hides what
 * the thumbs cover.
 */
#include "app/space/media/ElementMediaButtons.h"

#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/ListenPrompt.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/media/QueltMediaButtonSkin.h"
#include "app/space/nodes/QueltUsable.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Clock.h"

namespace {

// View gives 0, Listen 1, Stop 2. A name that isn't in Reading gives its size, 3, by which Find
// knows a button that is none of these.
size_t Rank(const Button* button) {
  return static_cast<size_t>(std::ranges::find(ElementMediaButtons::Reading, button->node().name) -
                             ElementMediaButtons::Reading);
}

}  // namespace

void ElementMediaButtons::Find(const ElementParts& content, RuntimeMadeObject* element) {
  // One button may go while another comes and the tree keeps its size, so a lost reference counts
  // as a change too.
  bool gone = std::ranges::any_of(buttons_, [](const auto& button) { return !button; });
  if (treeSize_ == node().TreeSize() && !gone) return;
  buttons_.clear();
  if (content.film && element) {
    // Taken off first, so that searching again doesn't add a second listener.
    content.film->failed.Stop(this);
    content.film->failed.Listen(this, &ElementMediaButtons::Failed);
  }
  for (const Ref<Button>& each : content.buttons) {
    Button* button = each.Get();
    const std::string& name = button->node().name;
    // Pause isn't in Reading but is kept, so that Wear can hide it. Other unknown buttons are left
    // as they are.
    if (name != "Pause" && Rank(button) == std::size(Reading)) continue;
    buttons_.emplace_back(button);
    if (!element || name == "View") continue;
    QueltMediaButtonSkin::Dress(*button, name);
    if (name == "Listen") QueltMediaButtonSkin::Mark(*button, marked_);
    button->clicked.Clear();
    button->clicked.Listen(Action<>(element, [this, element, listens = name == "Listen"] {
      auto* media = element->node().Get<QueltElementTraits>();
      if (!listens) return media->StopFor(*element);
      // Asked before Toggle changes it: a click that pauses notes no start.
      if (!media->Running()) startedAt_ = Clock::RealTime();
      ListenPrompt::Toggle(*element);
    }));
  }
  // Counted after the dressing, so that nodes it may add don't set off another search.
  treeSize_ = node().TreeSize();
}

// Only whoever has just started it waits for it.
void ElementMediaButtons::Failed(std::string) {
  constexpr double Waits = 60;  // seconds
  // After a start at 100 s, a failure at 130 s is told and one at 170 s isn't. Both put startedAt_
  // back to -1, so one start brings at most one notice.
  if (startedAt_ >= 0 && Clock::RealTime() - std::exchange(startedAt_, -1) < Waits)
    Quelt::UI::QueltToasts::ShowKey("film.unavailable", Quelt::UI::ToastKind::Warning);
}

void ElementMediaButtons::Wear(const ElementMedia& media, const ElementParts& content, RuntimeMadeObject* element) {
  Find(content, element);
  bool wanted = media.Props.buttons && media.Props.IsFlat() &&
                (!element || (Presence::Of(node()) == Presence::Here && QueltUsable::Allowed(element->objectApiID)));
  bool changed = std::exchange(marked_, media.Running()) != marked_;
  shown_.clear();
  for (const auto& button : buttons_) {
    const std::string& name = button->node().name;
    if (changed && name == "Listen") QueltMediaButtonSkin::Mark(*button, marked_);
    button->node().SetActive(wanted && name != "Pause");
    if (button->node().active()) shown_.push_back(button.Get());
  }
  if (!shown_.empty()) LayOut();
}

// A row around the place of the one to listen with, or else of the first.
void ElementMediaButtons::LayOut() {
  std::ranges::sort(shown_, {}, Rank);
  auto listen =
      std::ranges::find(shown_, "Listen", [](Button* button) { return std::string_view(button->node().name); });
  Button* anchor = listen == shown_.end() ? shown_[0] : *listen;
  Box& box = anchor->node().Need<Box>();
  // The place is remembered from the first time, because the anchor itself is moved below. With
  // View and Listen alone, Listen goes half a step to the right of its home; starting from where
  // it stands now, it would wander on with each call.
  Vector2 home = homes_.try_emplace(anchor, box.anchoredPosition()).first->second;
  const Node* row = anchor->node().parent();
  // A row that is mirrored in the world gets a negative step, so that the order still reads from
  // left to right.
  float step = 1.4f * box.width() * std::abs(anchor->node().localScale().x) * (row && row->worldScale().x < 0 ? -1 : 1);
  // A box without width would put the whole row in one spot.
  if (std::abs(step) < 1e-4f) return;
  // Three buttons get the offsets -1, 0 and 1 in steps, two get -0.5 and 0.5.
  float middle = static_cast<float>(shown_.size() - 1) / 2;
  for (size_t i = 0; i < shown_.size(); ++i) {
    Vector2 place = home + Vector2{step * (static_cast<float>(i) - middle), 0};
    Box& each = shown_[i]->node().Need<Box>();
    if ((each.anchoredPosition() - place).Length() > 3e-4f) each.SetAnchoredPosition(place);
  }
}

void ElementMediaButtons::OnLateFrame() {
  constexpr double Every = 0.1;  // seconds
  if (!DeviceManager::IsMobile()) return Rest();
  if (Clock::RealTime() < nextLook_) return;
  nextLook_ = Clock::RealTime() + Every;
  const Camera* eye = QueltViewer::Camera();
  for (const Ref<Button>& button : buttons_) {
    if (!button || !button->node().shown() || !eye) continue;
    Bounds area;
    for (const Vector3& corner : button->node().Need<Box>().Corners()) area.Add(corner);
    const bool covered = PCPlayerUiManager::IsUnderThumbs(QueltSight::OnScreen(*eye, area));
    Group& group = button->node().Need<Group>();
    // Faded, not switched off: being active is up to Wear, and a button that isn't shown would be
    // passed over above and couldn't come back here.
    group.SetAlpha(covered ? 0 : 1);
    group.SetBlocksHits(!covered);
  }
}
