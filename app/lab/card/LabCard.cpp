/*
 * Shows the card of one lab object: its name, figures, contents, deeds, dangers and settings. Show
 * claims and locks the object, Build makes the frame for a headset or a screen, and Fill puts in
 * the rows of a LabCardPage. From then on OnFrame decides whether the card stays open and renews
 * the lock, while OnLateFrame places it, compares a new page with shown_ and fits the size.
 * Changes go out through Act, Set and Turn; Refresh only marks the card as stale. Close gives back
 * the pointer and the lock.
 */
#include "app/lab/card/LabCard.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/HeadsetLetters.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/lab/card/HazardSign.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabTurn.h"
#include "app/lab/stations/LabReset.h"
#include "app/lab/stations/LabStation.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/RightEdge.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/ObjectPanel.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltFocusHighlight.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/room/QueltSharedHud.h"
#include "base/AlongGround.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

namespace Quelt::Interactables {

using namespace Creator;
using Factory = UI::QueltUIFactory;
using UI::PlayNotice;
using UI::ToastKind;

namespace {

constexpr int ScreenOrder = 2540, WorldOrder = 625;
constexpr Vector2 InWorld{560, 720};                     // units
constexpr float Radius = 22, Margin = 18, BelowTop = 8;  // units
constexpr float FromFoot = 14;                          // of a phone: its very edge is for gestures of the phone itself
constexpr float WalkedAway = 5, WalkedAwayInVr = 3.2f;  // metres
// In this order: how often the page is compared with the object, how often the lock is taken
// again, and the least time between two turns sent during a drag.
constexpr double LookEvery = 0.25, LockEvery = 5, TurnEvery = 0.1;  // seconds

// The widest label among the direct children counts, so a tile has room for its figure as well as
// for the words beside it.
float WidthOfWords(const Box& box) {
  float width = 0;
  for (const Node* part : box.node().children()) {
    if (const auto* label = part->Get<Label>()) width = std::max(width, label->Preferred().x);
  }
  return width;
}

// Of what else is in its row, nothing pushes it together.
void KeepWidth(Box& part) { Factory::Size(part, -1, -1, 0).SetMinWidth(Layout::Preferred(part, 0)); }

}  // namespace

// ---- opening and closing

LabCard& LabCard::Ensure() {
  // One card serves all objects and is made at its first use. The calls that only ask or close
  // look at instance_ themselves and so never make one.
  if (!instance_) instance_ = Scenes::Kept().Add("QueltLabCard").Add<LabCard>();
  return *instance_;
}

// The result is null while the card is closed, and also when the object was destroyed under an
// open card.
LabObject* LabCard::Showing() { return instance_ && instance_->open_ ? instance_->lab_.Get() : nullptr; }

void LabCard::Open(LabObject& lab) { Ensure().Show(lab); }

void LabCard::CloseCard() {
  if (instance_) instance_->Close();
}

void LabCard::Refresh() {
  // Nothing is rebuilt here, only at the next late frame. A button of the card can therefore call
  // this while its own click is still running.
  if (instance_) instance_->stale_ = true;
}

void LabCard::Show(LabObject& lab) {
  // Another object's card is closed properly first, so that its lock is released and Closed is
  // heard before Opened.
  if (open_ && lab_ != &lab) Close();
  // Close empties lab_, so a card that is opened anew starts folded. Only showing the same object
  // again while it is open keeps it unfolded.
  if (lab_ != &lab) unfolded_ = false;
  lab_ = lab;
  // Someone who edits as owner neither claims nor locks. For others the station hears of its use
  // only if they may use the object and the claim succeeded.
  if (!LabEdit::Owner()) {
    LabStation* station = LabStation::Of(lab);
    if (lab.MayUse() && LabClaims::Claim(lab) && station) station->Used();
    // A failed lock does not keep the card shut: one is told who holds the object, and OnFrame
    // tries again.
    if (!LabNet::TryTake(lab))
      PlayNotice::ShowKeyWith("lab.toast.inUse", ToastKind::Info, {LabCardPage::HolderOf(lab)});
  }
  nextLock_ = Clock::RealTime() + LockEvery;
  open_ = true;
  Build();
  if (!outline_ && !EditMode::IsOn()) outline_ = QueltFocusHighlight::Show(lab.node());  // there may be several like it
  QueltPointerMode::Hold(this);
  (*Opened)(lab);
}

void LabCard::Close() {
  // The flag is cleared before anything else, so a listener of Closed that closes the card again
  // ends here and nothing is given back twice.
  if (!std::exchange(open_, false)) return;
  QueltPointerMode::Drop(this);
  if (outline_) DestroyNow(outline_->node());
  (*Closed)();
  // The object may be gone by now, and then there is no lock to release. Listeners of Closed have
  // run already and could still ask for it.
  if (lab_) LabNet::Release(*lab_);
  lab_ = nullptr;
  followed_.clear();
  if (!canvas_) return;
  CreatorUI::LetGoOfKeyboard(canvas_->node());
  // Destroying waits for the end of the frame, so the canvas is hidden at once.
  canvas_->node().SetActive(false);
  Destroy(canvas_->node());
  canvas_ = nullptr;
  sheet_ = nullptr;  // it lives on until the frame ends
}

// ---- its frame

void LabCard::Build() {
  // A card that is shown again gets a new frame; the old one must go at once, or two would stand
  // there for a frame.
  if (canvas_) DestroyNow(canvas_->node());
  // Kept for OnFrame, which closes the card as soon as editing starts or stops, because the frame
  // was laid out for the other state.
  forMakers_ = EditMode::IsOn();
  const bool headset = DeviceManager::IsHeadset();
  Node& sheet = headset ? BuildInWorld() : BuildOnScreen();
  if (!forMakers_) PlayPaper::Under(sheet);
  CreatorUI::Loose(Factory::Outline(sheet, "Edge", ColorRole::Border, Radius)).node().Get<Box>()->Fill();
  sheet.Add<Group>();
  top_ = CreatorUI::Column(sheet, "Top", 0, {6, 6, 4, 4});
  top_->SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1});
  top_->SetOffsetMin({Margin, -Margin}).SetOffsetMax({-Margin, -Margin});
  const CreatorUI::List list = CreatorUI::Scroll(sheet, "Body");
  body_ = list.view.node().Get<Box>();
  Factory::Stretch(*body_, Margin);
  Factory::Column(list.content, 12);
  content_ = list.content;
  // The page has to be there before Fill, which reads everything from shown_, and the size is
  // fitted only after the rows exist.
  shown_ = LabCardPage::Of(*lab_);
  Fill();
  HugContent();
  if (headset)
    Place(true);
  else
    CreatorUI::Arrive(&canvas_->node());
}

Node& LabCard::BuildInWorld() {
  Node& node = Scenes::Kept().Add("QueltLabCardVR");
  node.layer = static_cast<uint8_t>(Layers::Number("UI"));
  canvas_ = node.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(WorldOrder);
    canvas.textSharpness = 4;
  });
  node.Need<Box>().SetSize(InWorld);
  // Only a first scale: Place makes it larger if the letters would be too small from where the
  // viewer stands.
  node.SetLocalScale(One * VrScale);
  node.Add<RayTester>();
  OverWorld::Set(node, true);  // no glass before it hides a line or a button
  Image& sheet = Factory::Panel(node, "Card", ColorRole::Surface, Radius);
  Factory::Stretch(sheet.box());
  // sheet_ stays unset here. HugContent sees that and leaves the card in the world at its fixed
  // size.
  return sheet.node();
}

Node& LabCard::BuildOnScreen() {
  constexpr float LeastHigh = 640;  // the screen: its lower half holds the figures and the first rows
  canvas_ = CreatorUI::Canvas("QueltLabCard", ScreenOrder);
  UI::QueltPhoneSize::On(*canvas_, {0, LeastHigh});
  Box& sheet = Factory::Panel(*canvas_, "Card", ColorRole::Surface, Radius).box();
  if (UI::QueltPhoneSize::IsPhone()) {
    // Width and height are only a start; HugContent sets both before the card is seen.
    sheet.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, FromFoot}).SetSize({1000, 100});
    sheet.node().Add<WholeWidth>();
  } else {
    constexpr float Above = 100;  // the bar at the top; makers also have one below
    const bool editing = EditMode::IsOn();
    // The side of the shared bar is divided by the scale of this canvas, so that both edges line
    // up. Makers instead keep clear of what RightEdge has taken, by 12 units and at least Margin.
    const float edge = UI::QueltSharedHud::Side / UI::QueltPhoneSize::Of(*canvas_),  // as the bar above it
        aside = editing ? std::max(Margin, RightEdge::Taken() + 12) : edge,
                below = editing ? Editing::EditBar::Top() + RightEdge::AboveTools : 40;
    const float width = UI::QueltPhoneSize::IsTablet() ? 392 : 460;  // fingers have it larger, on a narrower screen
    sheet.SetAnchors({1, 1}).SetPivot({1, 1}).SetSize({width, 100}).SetAnchoredPosition({-aside, -Above});
    // The height that the sheet may never use, above and below together; HugContent takes it from
    // the height of the canvas.
    besideSheet_ = Above + below;
  }
  sheet_ = sheet;
  UI::ScreenPieces::Add(sheet, {.covers = true});
  return sheet.node();
}

// As large as what it holds, as far as there is room: of a phone it takes no more than the lower half. Folded, it
// stands beside the stick with which one looks at the thing from all sides.
float LabCard::PlaceTop() {
  const float high = Layout::Preferred(*top_, 1);
  // Differences up to half a unit are ignored, or rounding could set off a new layout in each
  // frame. With a head 60 high, it spans 18 to 78 from the top and the body begins at 86.
  if (std::abs(top_->height() - high) > 0.5f) {
    top_->SetOffsetMin({Margin, -Margin - high});
    body_->SetOffsetMax({-Margin, -Margin - high - BelowTop});
  }
  return high;
}

void LabCard::HugContent() {
  const float top = PlaceTop();
  if (!sheet_) return;
  const auto [wide, screen] = canvas_->node().Get<Box>()->size();
  if (UI::QueltPhoneSize::IsPhone()) {
    constexpr float Aside = 12;
    // stick is the strip at either side that belongs to a thumb, with a little air. The sliders
    // are shortened before the width is measured, since that changes it.
    const float most = wide - 2 * Aside, stick = UI::QueltPhoneSize::UnderThumbs({wide, screen}).x + Aside;
    if (IsFolded()) LeaveSticks(wide - 2 * stick);
    const float width = IsFolded() ? std::min(Layout::Preferred(*top_, 0) + 2 * Margin, most) : most;
    if (std::abs(sheet_->width() - width) > 0.5f) sheet_->SetSize(0, width);
    // Moves the folded card left until its right edge clears the right strip. With wide 1000,
    // width 600 and stick 230, the middle position leaves 200 at the right; 30 more are needed, so
    // x becomes -30. The upper bound keeps 12 units free at the left.
    const float left = std::clamp(stick - (wide - width) / 2, 0.0f, (most - width) / 2);
    if (const Vector2 at{-left, sheet_->anchoredPosition().y}; sheet_->anchoredPosition() != at)
      sheet_->SetAnchoredPosition(at);
  }
  // A phone gives half its height less the foot: of 800 units, 386. What does not fit is scrolled
  // in the body.
  const float room = UI::QueltPhoneSize::IsPhone() ? screen / 2 - FromFoot : screen - besideSheet_;
  const float rest = IsFolded() ? 0 : BelowTop + Layout::Preferred(*content_, 1);
  const float high = std::clamp(top + rest + 2 * Margin, 100.0f, std::max(room, 100.0f));
  // Fitted is told only when the height really changes, not in each late frame.
  if (std::abs(sheet_->height() - high) <= 0.5f) return;
  sheet_->SetSize(1, high);
  (*Fitted)();
}

// The slider is what can be shorter: one walks away with the left stick, and looks around with the right one.
void LabCard::LeaveSticks(float between) {
  constexpr float Shortest = 220;  // a thumb still sets it
  // Positive if the head with its margins is wider than the space between the sticks. If 96 are
  // missing, a slider of 370 becomes 274; if 200 are missing, it stops at 220 and the card stays
  // too wide.
  const float missing = Layout::Preferred(*top_, 0) + 2 * Margin - between;
  if (!slider_ || missing <= 0.5f) return;
  const float now = Layout::Preferred(*slider_, 0), width = std::max(now - missing, Shortest);
  if (width >= now) return;
  Factory::Size(*slider_, width, -1, 0);
  Box& most = *slider_->node().parent()->Get<Box>();
  // The row was given its old width as the least one. That has to be taken away before KeepWidth
  // measures again, or the row could not shrink.
  Factory::Size(most).SetMinWidth(0);
  KeepWidth(most);
}

float LabCard::ShareBelow() {
  if (!instance_ || !instance_->sheet_ || !UI::QueltPhoneSize::IsPhone()) return 0;
  // The share of the screen's height, foot included: a sheet of 386 on a canvas of 800 gives 0.5.
  // Without a card, or on other devices, it is 0.
  return (instance_->sheet_->height() + FromFoot) / instance_->canvas_->node().Get<Box>()->height();
}

float LabCard::ShareBeside() {
  if (!instance_ || !instance_->sheet_ || !UI::QueltPhoneSize::IsTablet()) return 0;
  const Box& sheet = *instance_->sheet_;
  // The sheet hangs at the right edge with a negative x, so subtracting it adds the gap: 392 wide
  // at -24 covers 416 units.
  return (sheet.width() - sheet.anchoredPosition().x) / instance_->canvas_->node().Get<Box>()->width();
}

// Beside the object, at the viewer's left and a little nearer to them.
void LabCard::Place(bool atOnce) {
  Camera* eye = QueltViewer::Camera();
  if (!eye) return;
  canvas_->SetCamera(eye);
  const Bounds area = LabParts::BoundsOf(lab_->node());
  const Vector3 centre = area.center(), from = eye->node().position();
  // If the viewer is right above or below the object, there is no heading between them, and the
  // way they face, reversed, stands in for it.
  const Vector3 towards = HeadingOf(from - centre, -HeadingOf(eye->node().rotation()));
  // Half the diagonal of the bounds, so the card clears the object from whatever side one looks.
  const float aside = (area.size() / 2).Length() + 0.32f;
  Vector3 to = centre + Cross(Up, towards) * aside + towards * 0.15f;
  // Above the top of the object, but for low things no more than 0.25 below the eyes.
  to.y = std::max(area.max.y + 0.05f, from.y - 0.25f);
  Node& card = canvas_->node();
  // Later frames go a part of the way, at 50 frames a second about 12 percent each; a long frame
  // is held to the whole way, so it never overshoots.
  card.SetPosition(atOnce ? to : Lerp(card.position(), to, Clamp01(Clock::RealDelta() * 6)));
  const Vector3 away = card.position() - from;
  // Too close to the eye there is no direction to look in, so the old rotation stays.
  if (away.LengthSquared() > 1e-6f) card.SetRotation(Quaternion::Looking(away));
  constexpr float Edges = 1.1f;  // are further away than its middle
  // The scale is set only at the start, so the card does not swell or shrink as one walks.
  if (atOnce) card.SetLocalScale(One * std::max(VrScale, UI::HeadsetLetters::Unit(away.Length() * Edges)));
}

// ---- keeping up with the object

void LabCard::OnFrame() {
  if (!open_) return;
  // Destroyed objects must be caught first, as WentAway reads the position of lab_.
  if (!lab_ || WentAway() || forMakers_ != EditMode::IsOn()) return Close();  // it would lie over the tools
  if (DeviceManager::IsDesktop() && Keyboard::WentDown(Key::Escape) && !Editing::EditTypingFocus::Active()) {
    Keyboard::Take(Key::Escape);
    return Close();
  }
  if (Clock::RealTime() < nextLock_) return;
  nextLock_ = Clock::RealTime() + LockEvery;
  // Taken again and again: this keeps the lock, and gets it for someone who opened the card while
  // another held it.
  if (!LabEdit::Owner()) LabNet::TryTake(*lab_);
}

void LabCard::OnLateFrame() {
  if (!open_ || !lab_) return;
  if (DeviceManager::IsHeadset()) Place(false);
  // A stale card is looked at without waiting for the next quarter of a second. The size is fitted
  // in each late frame, since figures can grow in between.
  if (stale_ || Clock::RealTime() >= nextLook_) KeepUp();
  HugContent();
}

bool LabCard::WentAway() const {
  if (EditMode::IsOn()) return false;
  const float most = DeviceManager::IsHeadset() ? WalkedAwayInVr : WalkedAway;
  const std::optional<Vector3> person = MyFeet();
  // If it is not known where one stands, the card stays open.
  return person && (*person - lab_->node().position()).Length() > most;
}

bool LabCard::Held() const { return (*inUse)() || CreatorUI::InUse(*content_); }

// Figures change in place: a list that is open stays open, and nobody loses the line they read.
void LabCard::KeepUp() {
  nextLook_ = Clock::RealTime() + LookEvery;
  LabCardPage now = LabCardPage::Of(*lab_);
  stale_ = stale_ || std::ranges::count(read_, nullptr) > 0;  // one of them is gone
  // While a control is held the rows stay, because filling would destroy it in the hand. stale_
  // and the old shown_ are kept, so the filling is made up for later.
  if ((stale_ || now != shown_) && !Held()) {
    shown_ = std::move(now);
    Fill();
  }
  for (const Followed& one : followed_) {
    // Labels can disappear before their entry does, so each is asked for first.
    if (one.label) one.label->SetText(one.words());
  }
}

void LabCard::Follow(Label& label, std::function<std::string()> words) {
  // The words are set at once, so the first layout already measures them. The entry lives until
  // the next Fill, and what the function holds must be good until then.
  label.SetText(words());
  Ensure().followed_.push_back({label, std::move(words)});
}

// ---- what it shows

void LabCard::Fill() {
  stale_ = false;
  followed_.clear();
  read_.clear();
  CreatorUI::Clear(*top_);
  CreatorUI::Clear(*content_);
  // Has to be reset before AddHead and IsFolded: both depend on MayFold, which would still see the
  // answer for the last filling.
  isTaken_ = false;
  Node& content = content_->node();
  Node& head = AddHead(*top_);
  const bool folded = IsFolded();
  // Whoever listens to filled may put its own rows in here, so the body is shown even for a folded
  // card until that is settled.
  body_->node().SetActive(true);
  content.Get<ColumnLayout>()->SetPadding({6, 6, 0, 8});
  if (!folded && !Text::IsBlank(shown_.info))
    CreatorUI::Words(content, shown_.info, TextRole::Body, ColorRole::TextSecondary).SetWrap(true);
  // If a listener takes the card over, it keeps the head and the words of the object, and none of
  // the usual rows follow.
  isTaken_ = (*filled)(content, *lab_);
  if (isTaken_) return;
  body_->node().SetActive(!folded);
  if (MayFold()) AddFold(head);
  if (folded) return AddFolded(head);
  // On a phone the figures go into the head, which does not scroll away.
  AddReadings(UI::QueltPhoneSize::IsPhone() ? head : content, *lab_);
  AddContents(content, *lab_);
  // Deeds and dangers come before the settings for those who use the object, and after them for
  // makers.
  if (!shown_.editing) AddDeeds(content);
  if (!shown_.editing) AddHazards(content);
  AddRows(content);
  if (shown_.editing) AddDeeds(content);
  if (shown_.editing) AddHazards(content);
}

Node& LabCard::AddHead(Node& top) {
  Box& head = CreatorUI::Row(top, "Head", 10);
  if (const KindDef* kind = lab_->Def()) CreatorUI::Icon(head, kind->icon, 28, ColorRole::TextSecondary);
  Box& words = CreatorUI::Column(head, "Words", 2);
  Factory::Size(words, -1, -1, 1);
  CreatorUI::Words(words, shown_.name, TextRole::Heading).SetTags(false).SetWrap(true);  // a solution has a long name
  if (!shown_.status.empty())
    LabRows::Fit(CreatorUI::Words(words, shown_.status, TextRole::Caption, ColorRole::TextSecondary));
  if (ResetsInHead()) AddReset(head);
  CreatorUI::IconButton(head, "Close", "close", "common.close", {this, &LabCard::Close});
  return head.node();
}

// Half of a phone's screen would hide what one works with, the way of the light for example.
bool LabCard::MayFold() const { return UI::QueltPhoneSize::IsPhone() && !shown_.editing && !isTaken_; }

bool LabCard::IsFolded() const { return MayFold() && !unfolded_; }

void LabCard::AddFold(Node& head) {
  const auto turn = [this] {
    unfolded_ = !unfolded_;
    Refresh();
  };
  QueltButton& fold = CreatorUI::IconButton(head, "Fold", unfolded_ ? "expand_more" : "expand_less",
                                            unfolded_ ? "lab.tip.less" : "lab.tip.more", {this, turn});
  // It takes the index of Close and so stands just before it, which leaves Close last.
  fold.node().SetIndex(head.Child("Close")->index());
}

// One row: its figures, its dangers, and the control that is used most. Only a long name gives way there.
void LabCard::AddFolded(Node& head) {
  head.Get<RowLayout>()->SetSpacing(18);
  AddReadings(head, *lab_);
  AddContents(*head.Child("Words"), *lab_);
  // The readings must already be in their place, as they move the index. The new parts go in
  // before the first button at the end: if that has index 3, the signs get 3 and the control 4, or
  // 3 without signs.
  const int end = head.Child(ResetsInHead() ? "lab.a.reset" : "Fold")->index();
  if (!shown_.hazards.empty()) {
    Box& signs = CreatorUI::Row(head, "Hazards", 4);
    signs.node().SetIndex(end);
    for (const std::string& code : shown_.hazards) HazardSign::Add(signs, code);
    KeepWidth(signs);
  }
  Box& most = CreatorUI::Row(head, "Most", 14);
  most.node().SetIndex(end + !shown_.hazards.empty());
  // The first deed wins over any setting; with neither, the empty row is hidden so that it takes
  // no spacing.
  if (!shown_.deeds.empty())
    AddDeed(most, shown_.deeds.front());
  else if (const LabCardPage::Row* used = MostUsed())
    AddMostUsed(most, *used);
  else
    return most.node().SetActive(false);
  KeepWidth(most);
}

// Its name stands beside it.
void LabCard::AddMostUsed(Box& row, const LabCardPage::Row& used) {
  constexpr float Slider = 370, Control = 480;
  const bool isAngle = used.param == "angle";
  // The angle is asked for by name, because it need not be among the parameters of the kind.
  const ParamType type = isAngle ? ParamType::Number : lab_->Def()->Param(used.param)->type;
  if (type != ParamType::Bool && type != ParamType::Number) {
    Box& column = CreatorUI::Column(row, "Control", 4);
    Factory::Size(column, Control, -1, 0);
    return AddControl(column, used);
  }
  AddControl(row, used);
  if (type != ParamType::Number) return;
  // The control is found by the name of its setting. Only this slider is remembered, for
  // LeaveSticks to shorten.
  slider_ = row.node().Child(used.param)->Get<Box>();
  Factory::Size(*slider_, Slider, -1, 0);
}

const LabCardPage::Row* LabCard::MostUsed() const {
  const LabCardPage::Row* used = nullptr;
  for (const LabCardPage::Row& row : shown_.rows) {
    // The first row that may be changed is taken, then "angle" goes before it, and "on" before
    // all: colour, angle, on gives "on". Once "on" is found nothing replaces it. The pointer is
    // into shown_ and ends with it.
    const bool first = !used || (used->param != "on" && (row.param == "on" || row.param == "angle"));
    if (row.mayChange && first) used = &row;
  }
  return used;
}

// Phones have few rows, but wide ones: there, figures stand in one that has room.
Node* LabCard::ReadingsAt(Node& content, std::string_view row) {
  if (!UI::QueltPhoneSize::IsPhone()) return &content;
  Node* newest = nullptr;  // rows of the last look are there until the frame ends
  for (Node* child : content.children()) {
    if (child->name == row) newest = child;
  }
  return newest;
}

void LabCard::AddReadings(Node& parent, LabObject& lab) {
  // Each object whose figures stand here is remembered, so KeepUp fills the card anew when one of
  // them is destroyed.
  Ensure().read_.emplace_back(lab);
  const std::vector<ILabReadout::Reading> readings = LabCardPage::ReadingsOf(lab);
  if (readings.empty()) return;
  const bool isPhone = UI::QueltPhoneSize::IsPhone();
  Box& row = CreatorUI::Row(parent, "Readings", isPhone ? 8 : 16, 64);
  if (const Node* words = parent.Child("Words")) row.node().SetIndex(words->index() + 1);  // buttons stay at the end
  for (const ILabReadout::Reading& reading : readings) {
    Box& tile = CreatorUI::StatTile(row, "", reading.key);
    Label& figure = *tile.node().Below<Label>();
    constexpr float Digit = 14;  // the next one must not move what stands beside it
    if (isPhone) Factory::Size(tile, -1, -1, 0);
    // A measured value is never cut: its place grows with it, and stays as wide.
    Follow(figure, [&figure, &tile, isPhone, value = reading.value] {
      // Follow would set the same text, but only after this returns; the width has to be measured
      // with the new words in place.
      const std::string words = value();
      figure.SetText(words);
      LayoutSize& size = Factory::Size(tile);
      // The place only grows. With words 80 wide and a place of 70 it becomes 94, and stays so
      // until something is wider than 94.
      if (const float least = WidthOfWords(tile); least > size.width().min)
        size.SetMinWidth(isPhone ? std::max(figure.Preferred().x + Digit, least) : least + Digit);
      return words;
    });
  }
}

void LabCard::AddContents(Node& content, LabObject& lab) {
  Label& inside = CreatorUI::Words(content, "", TextRole::Caption, ColorRole::TextSecondary);
  inside.SetWrap(true).node().name = "Contents";
  Follow(inside, [lab = Ref<LabObject>(lab), &inside] {
    const std::string words = lab ? LabCardPage::ContentsOf(*lab) : "";
    // Empty contents hide the line, and it comes back by itself as soon as there are words again.
    inside.node().SetActive(!words.empty());
    return words;
  });
}

void LabCard::AddDeeds(Node& content) {
  // A grid without buttons would still take up room between the rows.
  if (shown_.deeds.empty() && (!shown_.mayReset || ResetsInHead())) return;
  Box& grid = CreatorUI::Grid(content, "Actions", {UI::QueltPhoneSize::IsPhone() ? 260.0f : 186.0f, 52}, 10);
  for (const LabCardPage::Deed& deed : shown_.deeds) AddDeed(grid, deed);
  if (!shown_.mayReset || ResetsInHead()) return;
  LabRows::FillCell(AddReset(grid));
}

void LabCard::AddDeed(Node& parent, const LabCardPage::Deed& deed) {
  QueltButton& button = CreatorUI::Button(parent, deed.label, ButtonVariant::Secondary, deed.icon,
                                          {this, [this, id = deed.id] { Act(id); }});
  if (IsFolded()) return;
  LabRows::FillCell(button);
  button.label->SetWrap(true);
}

// It is mostly the only button: a row of its own would push the last sliders out of the card.
bool LabCard::ResetsInHead() const { return !shown_.editing && shown_.mayReset; }

QueltButton& LabCard::AddReset(Node& parent) {
  const auto reset = [this] {
    if (lab_) LabReset::Ask({lab_.Get()});
  };
  if (IsFolded()) {  // the sliders need the room more
    QueltButton& button = CreatorUI::Button(parent, "lab.a.reset.short", ButtonVariant::Ghost, "", {this, reset});
    // The short label would give the node another name, but AddFolded looks for it under this one.
    button.node().name = "lab.a.reset";
    return button;
  }
  // Beside the name of the thing, it must not be as loud as that.
  return CreatorUI::Button(parent, "lab.a.reset", ResetsInHead() ? ButtonVariant::Ghost : ButtonVariant::Secondary,
                           "restart_alt", {this, reset});
}

void LabCard::AddHazards(Node& content) {
  if (shown_.hazards.empty()) return;
  Box& grid = CreatorUI::Grid(content, "Hazards", {UI::QueltPhoneSize::IsPhone() ? 260.0f : 186.0f, 40}, 8);
  for (const std::string& code : shown_.hazards) {
    Box& row = CreatorUI::Row(grid, code, 8, 40);
    HazardSign::Add(row, code);
    Label& words = CreatorUI::Label(row, "lab.hazard." + code, TextRole::Caption, ColorRole::TextSecondary);
    Factory::Size(words.box(), -1, -1, 1);
  }
}

void LabCard::AddRows(Node& content) {
  std::vector<const LabCardPage::Row*> controls, facts;
  for (const LabCardPage::Row& row : shown_.rows) {
    const ParamDef* param = lab_->Def()->Param(row.param);
    // A row without a parameter, such as the angle, counts as a control too. This also keeps null
    // out of the facts, where AddFacts reads the parameter unasked. Live values stay in sight even
    // if one may not change them.
    if (shown_.editing || row.mayChange || !param || param->live)
      controls.push_back(&row);
    else if (LabCardPage::IsFact(*lab_, *param, row.value))
      facts.push_back(&row);
  }
  if (!controls.empty()) AddControls(content, controls);
  if (!facts.empty()) AddFacts(content, facts);
}

// What its maker has set, for whoever wants to know: smaller than what one can change, and folded away.
void LabCard::AddFacts(Node& content, const std::vector<const LabCardPage::Row*>& rows) {
  Box& details = CreatorUI::Foldout(content, "lab.details", "lab.details", 4);
  for (const LabCardPage::Row* row : rows) {
    const ParamDef& param = *lab_->Def()->Param(row->param);
    Box& line = CreatorUI::Row(details, row->param, 12, 24);
    Label& name = CreatorUI::Label(line, param.LabelKey(lab_->kind), TextRole::BodySmall, ColorRole::TextSecondary);
    Factory::Size(name, -1, -1, 1).SetMinWidth(0);
    CreatorUI::Words(line, LabRows::ValueWords(*lab_, param, row->value), TextRole::BodySmall)
        .SetTags(false)
        .SetWrap(false)
        .SetAlign(AlignX::Right, AlignY::Middle);
  }
}

void LabCard::AddControls(Node& content, const std::vector<const LabCardPage::Row*>& rows) {
  Box& card = CreatorUI::Card(content, "Params", ColorRole::SurfaceRaised, 14, 14, 10);
  const auto [first, second] = Halves::In(card);
  // With an odd number the first half has one more: 5 rows become 3 and 2.
  const size_t half = (rows.size() + 1) / 2;
  for (size_t i = 0; i < rows.size(); ++i) AddControl(i < half ? first : second, *rows[i]);
}

void LabCard::AddControl(Node& parent, const LabCardPage::Row& row) {
  const bool turns = row.param == "angle";
  const LabRows::Set turn{this, &LabCard::Turn};
  // The angle brings its own definition and both setters, one of them for the drag. All others go
  // to Set with a copy of their key, which must outlive the row.
  LabRows::Build(parent, *lab_, turns ? LabRows::Angle(*lab_) : *lab_->Def()->Param(row.param), row.value,
                 row.mayChange,
                 turns ? turn : LabRows::Set(this, [this, key = row.param](const Json& value) { Set(key, value); }),
                 turns ? LabRows::Set(this, &LabCard::TurnAlong) : LabRows::Set());
}

// ---- changes

void LabCard::Act(const std::string& id) {
  if (!lab_ || !lab_->Def()) return;
  const std::vector<ActionDef>& actions = lab_->Def()->actions;
  // Looked up again at the press; an id that the kind does not have, or a deed without a function,
  // does nothing.
  const auto action = std::ranges::find(actions, id, &ActionDef::id);
  if (action != actions.end() && action->run) action->run(*lab_);
  Refresh();
}

void LabCard::Set(const std::string& param, const Json& value) {
  if (!lab_) return;
  // The card is refreshed after a refusal as well, so that the control goes back to the value the
  // object really has.
  if (!lab_->Set(param, value)) PlayNotice::ShowKey("lab.toast.notAllowed");
  Refresh();
}

void LabCard::Turn(const Json& value) {
  if (!lab_) return;
  // A value that is no number turns the object to 0.
  const auto angle = static_cast<float>(AsNumber(value).value_or(0));
  if (LabEdit::Owner())
    lab_->SetSetup("angle", FromFloat(LabTurn::Snap(*lab_, angle)));
  else
    LabTurn::To(*lab_, angle);
}

// While the slider is dragged, one sees at once where the light goes.
void LabCard::TurnAlong(const Json& value) {
  // The owner only tries the angle out, so nothing is written to the setup during the drag, and no
  // waiting time is needed.
  if (lab_ && LabEdit::Owner()) return LabTurn::Try(*lab_, static_cast<float>(AsNumber(value).value_or(0)));
  // Angles that come within a tenth of a second of the last one are dropped: at 60 frames a
  // second, about five of six.
  if (Clock::RealTime() < nextTurn_) return;
  nextTurn_ = Clock::RealTime() + TurnEvery;
  Turn(value);
}

}  // namespace Quelt::Interactables
