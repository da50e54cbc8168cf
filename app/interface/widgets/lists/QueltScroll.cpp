/*
 * Adds behaviour to scroll views and sheets through components on their nodes. Lists are moved by
 * the y of their content's anchored position, which is 0 at the start and grows to what the
 * content has beyond the view. The wheel and the hint for more below each glide towards a target
 * of their own and give it up or shorten it when the list changes. The rest colours and resizes
 * scroll bars, puts rows far from the view offstage, closes a sheet on a press outside it, and
 * passes one node's active state on to the children of another.
 */
#include "app/interface/widgets/lists/QueltScroll.h"

#include <cmath>

#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltScreen.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Messages.h"

namespace Quelt::UI {

namespace {

float FurthestPlace(const ScrollView& list) {
  Box *content = list.content(), *view = list.viewport();
  return content && view ? std::max(0.0f, content->height() - view->height()) : 0;
}
// Needs a content; the callers check for it first.
float PlaceOf(const ScrollView& list) { return list.content()->anchoredPosition().y; }

// Where a list goes on, what it holds fades at its edge. Elsewhere the soft edge lies outside; what is around cuts off
// what would reach out there.
void FadeWhereItGoesOn(const ScrollView& list, float above, float below) {
  static constexpr float Soft = 8;     // less than half a line: what one reads there stays clear
  static constexpr float Beside = 40;  // further than what is around lets grounds and scroll bars reach
  auto* clip = list.viewport()->node().Get<ClipBox>();
  // Only a clip box directly inside another is softened, because the outer one must cut off what
  // the negative padding lets through.
  if (!clip || !clip->node().parent()->Get<ClipBox>() || clip->node().Get<ScrollView>()) return;
  // From -8 with nothing hidden, where the soft strip lies wholly outside, to 0 once 8 or more are
  // hidden; 3 hidden units give -5.
  const auto outside = [](float hidden) { return std::clamp(hidden, 0.0f, Soft) - Soft; };
  const bool any = above > 0.5f || below > 0.5f;
  clip->SetSoftness(any ? Soft : 0);
  clip->SetPadding(any ? ClipBox::Margins{-Beside, outside(below), -Beside, outside(above)}
                       : ClipBox::Margins{-Beside, 0, -Beside, 0});
}
void MoveTo(const ScrollView& list, float place) {
  Box& content = *list.content();
  content.SetAnchoredPosition({content.anchoredPosition().x, place});
}

}  // namespace

// ---- the wheel

void QueltSmoothWheel::On(ScrollView* list) {
  if (list) list->node().Need<QueltSmoothWheel>();
}

void QueltSmoothWheel::OnStart() {
  scroll_ = Ref<ScrollView>(node().Get<ScrollView>());
  step_ = scroll_ ? scroll_->sensitivity : 0;
  if (step_ <= 0 || !scroll_->vertical) return SetEnabled(false);
  // Read above before it is set to 0; without the 0, the scroll view would answer the same turn of
  // the wheel as well.
  scroll_->sensitivity = 0;
}

float QueltSmoothWheel::Most() const { return scroll_ ? FurthestPlace(*scroll_) : 0; }

void QueltSmoothWheel::OnPointerScroll(PointerEvent& event) {
  float notches = std::clamp(event.scroll.y, -3.0f, 3.0f);
  if (!scroll_ || !scroll_->content() || std::abs(notches) < 1e-5f) return;
  // While it glides, a notch counts from the target and not from the place reached, so quick
  // notches add up: if one is worth 60, two from 100 lead to 220.
  float start = moving_ ? target_ : PlaceOf(*scroll_), goal = std::clamp(start - notches * step_ * Reach, 0.0f, Most());
  // At its end the list around it goes on, unless this one lies open over it.
  auto* own = node().Get<Canvas>();
  auto* around = node().parent() && !(own && own->hasOwnOrder()) ? node().parent()->Above<QueltSmoothWheel>() : nullptr;
  // Only a list at rest hands the turn on. One that still glides to its end keeps it, so a fast
  // turn doesn't run over into the list around.
  if (!moving_ && std::abs(goal - start) < 0.5f && around && around->ActiveAndEnabled())
    return around->OnPointerScroll(event);
  target_ = goal;
  moving_ = true;
  Wake();
  scroll_->Stop();
}

void QueltSmoothWheel::OnLateFrame() {
  if (!moving_ || !scroll_ || !scroll_->content()) return Rest();
  // The content may have become shorter since the target was set.
  target_ = std::min(target_, Most());
  float place = Pursue(PlaceOf(*scroll_), target_, speed_, Glide, Clock::RealDelta());
  // Ends exactly on the target instead of creeping up to it, and lets the next frame rest.
  if (std::abs(place - target_) < 0.5f) {
    place = target_;
    speed_ = 0;
    moving_ = false;
  }
  MoveTo(*scroll_, place);
}

// ---- more below

void QueltScrollHint::On(ScrollView* list) {
  if (!list || list->node().Child("MoreBelow")) return;
  // It stands in the scroll bar's own place, below its handle: nothing else is ever there.
  Box& box = QueltUIFactory::Rect(list->node(), "MoreBelow");
  box.SetAnchors({1, 0}).SetPivot({1, 0}).SetSize({Width, Height}).SetAnchoredPosition({});
  Node& node = box.node();
  QueltUIFactory::Size(node).SetIgnored(true);
  QueltUIFactory::DragCatcher(node);
  QueltIconSprites::Make(node, "Arrow", "expand_more", 18, QueltPaper::At(node, ColorRole::TextPrimary));
  QueltScrollHint& hint = node.Add<QueltScrollHint>();
  hint.scroll_ = Ref<ScrollView>(list);
  hint.group_ = node.Add<Group>([](Group& group) {
    group.SetAlpha(0);
    group.SetBlocksHits(false);
  });
  QueltTooltipTarget::Explain(&hint, "common.moreBelow.tip");
}

Box* QueltScrollHint::Area() const { return scroll_->viewport(); }

void QueltScrollHint::OnLateFrame() {
  if (!scroll_ || !group_) return;
  // Children added to the list later would otherwise come after it.
  if (node().parent()->children().back() != &node()) node().SetIndex(INT32_MAX);
  Box* content = scroll_->content();
  float time = Clock::RealDelta(), height = Area() ? Area()->height() : 0;
  // What is still hidden below. Scaled to the bar, it is the free track under the handle: 500 left
  // of 2000, in a view of 400, make 100. The hint is wanted only while that exceeds its own
  // height.
  const float left = content ? FurthestPlace(*scroll_) - PlaceOf(*scroll_) : 0;
  if (content) FadeWhereItGoesOn(*scroll_, PlaceOf(*scroll_), left);
  // Near the end, the bar's handle takes its place. Fingers just drag the list: there, its soft edge says enough.
  const bool goesOn = content && scroll_->vertical && height > 110 && left * height > Height * content->height();
  const bool wanted = goesOn && !DeviceManager::IsMobile();
  // A full fade takes a sixth of a second either way.
  float alpha = Clamp01(group_->alpha() + (wanted ? 6 : -6) * time);
  group_->SetAlpha(alpha);
  group_->SetBlocksHits(wanted && alpha > 0.5f);
  if (target_ < 0 || !content) return;
  if (PlaceOf(*scroll_) != place_) target_ = -1;  // somebody scrolls by hand
  if (target_ < 0) return;
  // The exponent makes the pace independent of the frame rate: a frame of 1/60 s covers about 21 %
  // of the rest, and two of them as much as one of 1/30 s.
  place_ = Lerp(place_, target_, 1 - std::exp(-14 * time));
  MoveTo(*scroll_, place_);
  if (std::abs(place_ - target_) < 0.5f || scroll_->position().y <= 0.0001f) target_ = -1;
}

void QueltScrollHint::OnPointerClick(PointerEvent&) {
  if (!scroll_ || !scroll_->content()) return;
  scroll_->Stop();
  // Otherwise the wheel would go on moving the list, and the hint would take that for a hand and
  // give up its own glide.
  if (auto* wheel = scroll_->node().Get<QueltSmoothWheel>()) wheel->Halt();
  place_ = PlaceOf(*scroll_);
  // A fifth of the view stays in sight, so that the reader finds the place again, unless the end
  // comes first.
  target_ = std::min(place_ + 0.8f * Area()->height(), FurthestPlace(*scroll_));
}

// ---- scrollbars

void QueltScrollbarFeel::On(Scrollbar* bar, float width) {
  if (!bar || bar->node().Get<QueltScrollbarFeel>()) return;
  bar->node().Need<Box>().SetSize(0, width);
  QueltScrollbarFeel& feel = bar->node().Add<QueltScrollbarFeel>();
  if (Box* handle = bar->handle()) {
    feel.slidingArea_ = Ref<Box>(handle->node().parent()->Get<Box>());
    feel.themed_ = Ref<QueltThemedImage>(handle->node().Get<QueltThemedImage>());
  }
  feel.Apply(true);
}

void QueltScrollbarFeel::OnDisable() {
  over_ = held_ = false;
  Apply(true);
}

void QueltScrollbarFeel::Apply(bool now) {
  bool lit = over_ || held_;
  // Changes by 30 units a second, which is half a unit in a frame of 1/60 s; with now, the step
  // may be as large as Rest.
  float wanted = lit ? Lit : Rest, step = now ? Rest : 30 * Clock::RealDelta();
  inset_ += std::clamp(wanted - inset_, -step, step);
  if (slidingArea_) {
    constexpr float Outer = 1;  // the handle keeps away from what scrolls
    float low = slidingArea_->offsetMin().y, high = slidingArea_->offsetMax().y;
    // Only the left side follows inset_. The heights are written back as they were, since each
    // offset is set as a whole.
    slidingArea_->SetAnchors({0, 0}, {1, 1}).SetOffsetMin({2 * inset_ - Outer, low}).SetOffsetMax({-Outer, high});
  }
  ColorRole role = lit ? ColorRole::TextMuted : ColorRole::BorderStrong;
  if (themed_ && themed_->role != role) themed_->SetRole(role);
}

void QueltScrollCanvas::Isolate(ScrollView* list) {
  if (!list || !list->content() || list->content()->node().Get<Canvas>()) return;
  Node& content = list->content()->node();
  // Searched from the list before the content gets a tester of its own, which takes over the outer
  // one's fromBehind.
  auto* outer = list->node().Above<PointerTester>();
  content.Add<Canvas>();
  content.Add<PointerTester>([&](PointerTester& tester) { tester.fromBehind = outer && outer->fromBehind; });
  list->node().Need<QueltRowsInView>();
}

void QueltRowsInView::OnEnable() { Loop::Now().beforeCanvases.Listen(this, &QueltRowsInView::Look); }

// Forgets what was seen, so that Look starts afresh when enabled again, and brings every row back,
// since nothing here would do so while it is off.
void QueltRowsInView::OnDisable() {
  Loop::Now().beforeCanvases.Stop(this);
  *seen_ = Seen();
  auto* list = node().Get<ScrollView>();
  if (!list || !list->content()) return;
  for (Node* row : list->content()->node().children()) {
    if (Box* box = row->Get<Box>()) box->SetOffstage(false);
  }
}

// Goes by the places within the content, so that rows far away are not even asked where they are.
void QueltRowsInView::Look() {
  auto* list = node().Get<ScrollView>();
  Box* content = list ? list->content() : nullptr;
  // The sums below know of no node between content and viewport, so one must be the direct parent
  // of the other.
  if (!content || content->node().parent() != &list->viewport()->node()) return;
  Layout::Update();
  Rect view = list->viewport()->rect();
  Vector3 place = content->node().localPosition();
  auto rows = content->node().children();
  Seen now{{place.x, place.y}, view.size(), Layout::Arranged(), rows.size()};
  // With the same place, view size, layout state and number of rows, each row would get the same
  // answer again.
  if (now == std::exchange(*seen_, now)) return;
  for (Node* row : rows) {
    Box* box = row->Get<Box>();
    if (!box) continue;
    Rect area = box->rect();
    Vector3 at = row->localPosition();
    // With the content moved up by 200, a row at -500 whose rect begins at -40 has its lower edge
    // at -340, within a view from -400 to 0.
    float left = place.x + at.x + area.x, low = place.y + at.y + area.y;
    box->SetOffstage(left > view.right() + Margin || left + area.width < view.x - Margin || low > view.top() + Margin ||
                     low + area.height < view.y - Margin);
  }
}

// ---- sheets

void QueltSheetDismiss::OnEnable() { armed_ = false; }

void QueltSheetDismiss::OnFrame() {
  if (!clickAway) return;
  if (!armed_) {  // the press that opened it must not close it
    armed_ = !QueltScreen::PointerHeld();
    return;
  }
  if (!QueltScreen::PointerPressedThisFrame()) return;
  auto holds = [](const Box* box) { return box && box->node().shown() && QueltScreen::PointerOver(box); };
  if (holds(node().Get<Box>()) || (*Covered)()) return;
  for (const auto& area : friends) {
    if (holds(area.Get())) return;
  }
  if (!LiesOver()) Close();
}

// Lists, menus and windows that were opened from the sheet reach beyond it.
bool QueltSheetDismiss::LiesOver() const {
  Hit hit = Hits::First(QueltScreen::PointerPosition());
  if (!hit) return false;
  auto* holder = QueltHoldsFocus::Current();
  // A focus holder that contains the sheet itself doesn't count; otherwise any press in the window
  // around the sheet would leave it open.
  bool window = holder && hit.node->IsBelow(holder->node()) && !node().IsBelow(holder->node());
  return window || hit.node->IsBelow(node()) || hit.node->name == "Blocker";
}

void QueltSheetDismiss::Close() {
  // Sent before anything is hidden, so that the owner is told while the sheet is still active.
  if (owner && !method.empty()) SendMessage(*owner, method);
  auto* mirror = node().Get<QueltMirrorActive>();
  // A mirror's target goes first, because hiding only the mirroring node would leave that target
  // active.
  Node* hidden = mirror && mirror->target ? mirror->target.Get() : sheet ? sheet.Get() : &node();
  hidden->SetActive(false);
}

void QueltMirrorActive::OnLateFrame() {
  // The first frame passes the state on in any case, later ones only when it has changed.
  if (!target || (primed_ && lastSeen_ == target->active())) return;
  primed_ = true;
  lastSeen_ = target->active();
  // Goes through a copy, since a child that is switched may change the list of children.
  for (Node* child : std::vector<Node*>(node().children().begin(), node().children().end()))
    child->SetActive(lastSeen_ != invert);
}

}  // namespace Quelt::UI
