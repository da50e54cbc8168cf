#include "app/interface/panels/CreatorModal.h"

#include <map>

#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/BehindWindows.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/FitsContent.h"
#include "app/interface/panels/FootInHead.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/panels/RoomBeside.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/panels/WholeScreen.h"
#include "app/interface/panels/WorkWindows.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltDialogFrame.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "app/interface/widgets/QueltPanelParts.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "base/Holders.h"
#include "base/Text.h"
#include "engine/interface/controls/Searches.h"
#include "engine/interface/controls/TextField.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float FromEdges = 16;    // of the screen
constexpr float Narrowest = 0.8f;  // on phones, a high window may give up the rest of its width

PerRun<std::vector<Ref<CreatorModal>>> all;

float Room(const ::Canvas& canvas) { return canvas.node().Get<Box>()->width() - 2 * FromEdges; }

Own<CreatorModal> OnCanvas(std::string name, int order) {
  auto modal = Make<CreatorModal>();
  ::Canvas& canvas = CreatorUI::Canvas(std::move(name), order);
  UI::QueltFingerSize::On(canvas);
  modal->canvas = canvas;
  modal->group = canvas.node().Add<Group>();
  canvas.node().Add<UI::QueltHoldsFocus>([&](UI::QueltHoldsFocus& focus) {
    focus.SetEnabled(false);
    focus.escape = {modal.Get(), &CreatorModal::RaiseClosing};
    focus.mayComeByItself = true;
  });
  return modal;
}

// A click beside it is too easily made to throw away what somebody has written. What they look for is no loss.
bool HoldsTyped(const Node& card) {
  return std::ranges::any_of(card.AllBelow<TextField>(false), [](const TextField* field) {
    return !field->node().Get<Searches>() && field->altered() && !field->text().empty();
  });
}

// Of a window whose body scrolls: so high that one needn't.
float HeightWithAllItHolds(const Box& card, const ScrollView& body) {
  return card.height() - body.node().Get<Box>()->height() + body.content()->height();
}

// Where a card is larger than the screen, its list shows less at a time: shrunk as a whole, it would take back what
// larger letters are for. Only a very wide one is shrunk too, as its rows need their width.
class AsLargeAsTheScreen final : public Component {
 public:
  void OnLateFrame() override {
    constexpr float Lowest = 320;
    Box& card = *node().Get<Box>();
    const ::Canvas& screen = ::Canvas::Of(node())->Root();
    if (screen.kind() == ::Canvas::Kind::World) return;  // lent to the wrist, it has all the room it needs
    const Vector2 room = screen.node().Get<Box>()->size() - Vector2{2 * FromEdges, 2 * FromEdges};
    sides_[0].Fit(card, 0, std::max(room.x, sides_[0].Wanted(card.width()) * Narrowest));
    const float shrunk = std::clamp(room.x / card.width(), 0.1f, 1.0f);
    float most = std::max(room.y / shrunk, Lowest);
    const auto* whole = node().Get<WholeScreen>();
    if (whole && whole->taken()) return sides_[1].Fit(card, 1, most, most);
    if (auto* fits = node().Get<FitsContent>()) most = std::min(most, fits->Most());
    sides_[1].Fit(card, 1, most, DeviceManager::IsMobile() ? Least(card) : 0);
  }

 private:
  // Under fingers, a window is as high as what it holds. One that fills itself with lists and pages takes the shape of
  // the tablet.
  static float Least(const Box& card) {
    constexpr float Shape = 0.75f;
    const Node* body = card.node().Child("Body");
    const auto* list = body ? body->Get<ScrollView>() : nullptr;
    if (!list) return 0;
    if (list->vertical) return HeightWithAllItHolds(card, *list);
    return UI::QueltPhoneSize::IsTablet() ? Shape * card.width() : 0;
  }
  struct Side {
    float wanted = 0, given = 0;
    float Wanted(float now) {
      if (now != given) wanted = now;  // somebody else has set it since
      return wanted;
    }
    void Fit(Box& card, int axis, float room, float least = 0) {
      const float now = card.size()[axis], fits = std::min(std::max(Wanted(now), least), room);
      if (now > room || (now == given && std::abs(fits - now) > 0.5f)) card.SetSize(axis, fits);
      given = card.size()[axis];
    }
  };
  Side sides_[2];
};

// On phones and tablets, a window that is as high as what it holds scrolls where the screen has no room for it: shrunk
// as a whole, its letters would be too small to read. On tablets, one that is hardly too high is shrunk all the same.
// So is, a little further, what people press as a whole while they play, such as a keypad.
class ScrollsWhenHigh final : public Component {
 public:
  Ref<Box> body;
  bool asAWhole = false;
  void OnLateFrame() override {
    constexpr float Lowest = 160;
    Box& card = *node().Get<Box>();
    const ::Canvas& screen = ::Canvas::Of(node())->Root();
    if (!body || !screen.enabled() || screen.kind() == ::Canvas::Kind::World) return;
    const float room = screen.node().Get<Box>()->height() - 2 * FromEdges;
    if (!view_) {
      if (node().Get<RoomBeside>()) return;  // a quiz sees to its height itself
      const auto fits = [&] { return room / std::max(card.height(), 1.0f) >= Smallest(screen); };
      if (fits() || Spread(fits)) return;
      Wrap();
    }
    const float around = card.height() - view_->node().Get<Box>()->height();
    const float high = std::min(Layout::Preferred(*view_->content(), 1), std::max(room - around, Lowest));
    if (std::abs(std::exchange(given_, high) - high) >= 0.5f) {
      Factory::Size(*view_, -1, high);
      Layout::Rebuild(node());
    }
    ShowNews();
  }

 private:
  float Smallest(const ::Canvas& screen) const {
    constexpr float Whole = 0.995f, Form = 0.88f, Pressed = 0.72f;
    const bool isPhone = UI::QueltPhoneSize::IsPhone();
    if (isPhone && !asAWhole) return Whole;
    // On phones, no further than its letters can be read: so much larger than elsewhere are they there.
    const float readable = isPhone ? 1 / UI::QueltPhoneSize::Of(screen) : Pressed;
    return body->node().Below<TextField>() ? std::max(Form, readable) : readable;
  }
  // Phones have more room beside a window than below it.
  template <class Fits>
  bool Spread(const Fits& fits) const {
    const auto now = [&](auto* part) {
      if (!part || part->enabled()) return false;
      part->SetEnabled(true);
      part->OnLateFrame();
      Layout::Rebuild(node());
      return fits();
    };
    return now(node().Get<WholeWidth>()) || now(node().Get<FootInHead>());
  }
  void Wrap() {
    const int place = body->node().index();
    const CreatorUI::List list = CreatorUI::Scroll(node(), "Long");
    list.view.node().SetIndex(place);
    body->node().SetParent(&list.content.node(), Keep::Local);
    for (ScrollView* inner : body->node().AllBelow<ScrollView>()) {
      if (inner->vertical && inner->node().parent()->Above<ScrollView>() == &list.view)
        UI::QueltNestedFit::Register(&list.view, inner->node().Get<Box>());
    }
    view_ = list.view;
    Factory::Size(list.view, -1, body->height(), 1);
    Layout::Rebuild(node());
  }
  // What the window answers, such as that nobody has this name, comes into sight.
  void ShowNews() {
    std::map<const Node*, std::string> lines;
    Label* news = nullptr;
    for (Node* part : body->node().children()) {
      auto* line = part->active() ? part->Get<Label>() : nullptr;
      if (!line) continue;
      lines[part] = line->text();
      if (const auto before = lines_.find(part); before == lines_.end() || before->second != line->text()) news = line;
    }
    const bool opening = lines_.empty();
    lines_ = std::move(lines);
    if (opening || !news) return;
    Layout::Rebuild(node());
    view_->Show(news->box(), 32);  // above the soft edge
  }
  Ref<ScrollView> view_;
  std::map<const Node*, std::string> lines_;  // that stand in the window's body, and what they said
  float given_ = 0;
};

// On phones and tablets, a row for buttons that holds none takes no room from the rest. On phones, a button that only
// closes the window is none: there is the cross.
class EmptyFoot final : public Component {
 public:
  Ref<Node> cross;
  void OnLateFrame() override {
    if (UI::QueltPhoneSize::IsPhone() && cross && cross->shown()) {
      if (Node* close = node().Child("common.close")) close->SetActive(false);
    }
    const bool empty = std::ranges::none_of(
        node().children(), [](const Node* child) { return child->active() && child->name != "Spring"; });
    if (std::exchange(empty_, empty) != empty) node().Get<LayoutSize>()->SetIgnored(empty);
  }

 private:
  bool empty_ = false;
};

// A card that hangs and has become too long for that moves up: its buttons stay in reach.
class FootOnScreen final : public Component {
 public:
  void OnLateFrame() override {
    Box& card = *node().Get<Box>();
    const ::Canvas& screen = ::Canvas::Of(node())->Root();
    if (screen.kind() == ::Canvas::Kind::World) return;
    const float height = card.height() * node().localScale().y;
    const float lowest = std::max(screen.node().Get<Box>()->height() - FromEdges - height, FromEdges);
    const Vector2 at = card.anchoredPosition();
    if (-at.y > lowest) card.SetAnchoredPosition({at.x, -lowest});
  }
};

// A window that opens over another one takes its place, and an arrow leads back: one sees one at a time. The cross
// leaves them all. What fills the screen stays behind them, and what somebody plays has no part in the windows over it.
class OneAtATime final : public Component {
 public:
  Ref<CreatorModal> modal;
  bool fillsScreen = false, inPlay = false;
  void Leave() {
    std::vector<Ref<CreatorModal>> way;
    for (const OneAtATime* one = this; one; one = one->OpenedFrom()) way.push_back(one->modal);
    for (const Ref<CreatorModal>& one : way) {
      if (!one || !one->IsShown()) continue;  // it went with the one before
      if (one != way.front() && HoldsTyped(*one->card)) return;
      one->RaiseClosing();
      if (one && one->canvas && one->canvas->enabled() && one->IsShown()) return;  // it has a question first
    }
  }
  void OnEnable() override {
    UI::QueltHoldsFocus::Changed->Listen(this, &OneAtATime::Arrange);
    all_->push_back(this);
  }
  // Under a window that leaves only the edges of the screen, these are plain: half a word looks like a fault.
  void OnLateFrame() override {
    if (!fillsScreen) return Rest();
    const int own = Place();
    const bool plain = own >= 0 && std::ranges::any_of(*all_, [&](const OneAtATime* one) {
                         return one->Place() > own && one->LeavesEdges();
                       });
    if (std::exchange(plain_, plain) == plain) return;
    for (Node* part : node().children()) {
      if (Box* box = part->Get<Box>()) box->SetOffstage(plain);
    }
  }
  void OnDisable() override {
    UI::QueltHoldsFocus::Changed->Stop(this, &OneAtATime::Arrange);
    std::erase(*all_, this);
  }

 private:
  int Place() const { return node().Above<UI::QueltHoldsFocus>()->Place(); }
  bool LeavesEdges() const {
    constexpr float Most = 0.85f;  // of the screen
    const Vector2 card = node().Get<Box>()->size() * node().localScale().x,
                  screen = ::Canvas::Of(node())->Root().node().Get<Box>()->size();
    return !fillsScreen && card.x > Most * screen.x && card.y > Most * screen.y;
  }
  void Arrange() {
    const int own = Place();
    if (own < 0 || fillsScreen) return;
    node().Get<Box>()->SetOffstage(std::ranges::any_of(*all_, [&](const auto* one) { return one->Place() > own; }));
    const OneAtATime* from = OpenedFrom();
    WayBack::ToWindow(*modal, from ? from->modal.Get() : nullptr);
  }
  const OneAtATime* OpenedFrom() const {
    const OneAtATime* below = nullptr;
    for (const OneAtATime* one : *all_) {
      const int place = one->Place();
      if (place >= 0 && place < Place() && (!below || place > below->Place())) below = one;
    }
    return below && !below->fillsScreen && below->inPlay == inPlay ? below : nullptr;
  }
  static inline PerRun<std::vector<OneAtATime*>> all_;
  bool plain_ = false;
};

// A window that stays when its room is left would lie over the next one, and nobody could walk there.
class GoesWithRoom final : public Component {
 public:
  void Begin(CreatorModal& modal) {
    modal_ = modal;
    room_ = Scenes::Active();
    Scenes::activeChanged().Listen(this, &GoesWithRoom::Follow);
  }

 private:
  void Follow(Scene&) {
    if (!room_ && modal_ && modal_->IsShown()) modal_->RaiseClosing();
  }
  Ref<CreatorModal> modal_;
  Ref<Scene> room_;
};

void Finish(CreatorModal& modal) {
  all->emplace_back(modal);
  modal.canvas->node().Add<CreatorModalGuard>([&](CreatorModalGuard& guard) { guard.modal = modal; });
  modal.Show(false);
}

}  // namespace

Own<CreatorModal> CreatorUI::MakeWindow(std::string name, int order) {
  Own<CreatorModal> modal = OnCanvas(std::move(name), order);
  Box& card = Factory::Panel(*modal->canvas, "Card", ColorRole::Background, 0).box().Fill();
  card.node().Add<UI::QueltAppear>();
  card.node().Add<OneAtATime>([](OneAtATime& one) { one.fillsScreen = true; });
  UI::BehindWindows::FadeFor(card.node());
  UI::BehindWindows::AddPage(card.node());
  modal->card = card;
  Finish(*modal);
  return modal;
}

Own<CreatorModal> CreatorUI::MakeModal(std::string name, std::string_view titleKey, float width, float height,
                                       bool dismissOnScrim, int order) {
  Own<CreatorModal> modal = OnCanvas(std::move(name), order);
  ::Canvas& canvas = *modal->canvas;
  // On tablets, all windows have letters of one size: a wide one is narrower there.
  const bool isTablet = UI::QueltPhoneSize::IsTablet(), mayBeNarrower = height > 0 && UI::QueltPhoneSize::IsPhone();
  UI::QueltPhoneSize::On(canvas, {isTablet ? 0 : width * (mayBeNarrower ? Narrowest : 1), 0});
  if (isTablet) width = std::min(width, Room(canvas));
  Image& veil = UI::QueltDialogFrame::Veil(canvas, "Scrim");
  ::Button& scrim = veil.node().Add<::Button>([&](::Button& made) { made.tinted = made.forKeys = false; });
  if (dismissOnScrim)
    scrim.clicked.Listen(modal.Get(), [modal = modal.Get()] {
      if (!HoldsTyped(*modal->card)) modal->RaiseClosing();
    });
  modal->scrim = scrim;

  Box& card = UI::QueltDialogFrame::Card(canvas, "Card", {width, std::max(height, 0.0f)});
  Factory::Column(card, 14, UI::QueltPhoneSize::IsPhone() ? Padding{28, 28, 16, 18} : Padding{28, 28, 22, 24});
  card.node().Add<UI::QueltAppear>();
  // First, or it would be shrunk for a moment while it grows.
  if (height > 0) card.node().Add<AsLargeAsTheScreen>();
  auto* high = height <= 0 && DeviceManager::IsMobile() ? &card.node().Add<ScrollsWhenHigh>() : nullptr;
  UI::QueltFitOnScreen::On(&card, FromEdges);
  const bool isPhone = UI::QueltPhoneSize::IsPhone(), isHigh = height > 0;
  if (isPhone) card.node().Add<WholeWidth>().SetEnabled(isHigh);
  modal->card = card;

  Box& head = Row(card, "Head", 12);
  Box& words = Column(head, "Words", 4);
  ::Label& kicker = Factory::Text(words, "Kicker", TextRole::Overline);
  kicker.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);  // it may be somebody's long title
  kicker.node().SetActive(false);
  modal->kicker = kicker;
  modal->title = Factory::Text(words, "Title", TextRole::Title, titleKey, "", Align::MiddleLeft).SetTags(false);
  modal->head = head;
  auto& leaves = card.node().Add<OneAtATime>([&](OneAtATime& one) { one.modal = *modal; });
  modal->close = IconButton(head, "Close", "close", "common.close", {&leaves, &OneAtATime::Leave});

  if (height > 0) {
    List list = Scroll(card, "Body");
    Factory::Size(list.view, -1, -1, 1, 1);
    modal->body = list.content;
    FitsContent::On(*modal);
  } else {
    Box& body = Column(card, "Body", 14);
    Factory::Size(body, -1, -1, 1, 0);
    modal->body = body;
    if (high) high->body = body;
  }
  modal->footer = Row(card, "Footer", 12, -1, Align::MiddleRight);
  if (DeviceManager::IsMobile()) modal->footer->node().Add<EmptyFoot>().cross = modal->close->node();
  if (isPhone) {
    FootInHead::On(*modal, isHigh);
    WholeScreen::On(*modal);
  }
  Finish(*modal);
  return modal;
}

// ---- while people play

namespace {
constexpr float SmallWidth = 560;
PerRun<Holders> inPlay, atWork;
PerRun<double> workedAt{-1e9};
}  // namespace

void CreatorModal::InPlay() {
  inPlay_ = card->node().Get<OneAtATime>()->inPlay = true;
  if (auto* high = card->node().Get<ScrollsWhenHigh>()) high->asAWhole = true;
  ScreenTurns::Begins->Listen(Action<>(this, [this] {
    if (IsShown()) RaiseClosing();
  }));
  if (auto* width = card->node().Get<WholeWidth>(); width && card->width() <= SmallWidth) DestroyNow(*width);
  (*Covers)(head->node());
}

void CreatorModal::KeepRoomInSight() {
  scrim->node().Need<Group>().SetAlpha(0);
  UI::BehindWindows::StayFor(scrim->node());
}

void CreatorModal::HangFromTop(float distance) {
  const auto* whole = card->node().Get<WholeScreen>();
  if (whole && whole->taken()) distance = WholeScreen::FromTop;
  below_ = distance;
  Tween::StopAll(*card);  // it would come in to where it was made
  card->SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetAnchoredPosition({0, -distance});
  const auto* fading = card->node().Get<Group>();
  if (IsShown() && fading && fading->alpha() < 1) card->node().Get<UI::QueltAppear>()->Play();  // it was still coming
}

void CreatorModal::HangInMiddle(float more) {
  Layout::Rebuild(card->node());
  const float room = canvas->node().Get<Box>()->height();
  HangFromTop(std::max((room - card->height() - more) / 2, FromEdges));
  card->node().Need<FootOnScreen>();
}

bool CreatorModal::AnyInPlay() { return inPlay->Any(); }

double WorkWindows::SinceOpen() { return atWork->Any() ? 0 : Clock::RealTime() - workedAt; }

void CreatorModal::Show(bool on) {
  if (!group) return;
  const bool was = canvas->enabled() && IsShown();
  group->SetAlpha(on);
  group->SetBlocksHits(on);
  group->SetInteractable(on);
  canvas->SetEnabled(on);
  canvas->node().Get<UI::QueltHoldsFocus>()->SetEnabled(on);
  Claim(on);
  if (!on) {
    CreatorUI::LetGoOfKeyboard(canvas->node());
    if (was) (*Hidden)();
    return;
  }
  if (was) return;
  canvas->node().Need<GoesWithRoom>().Begin(*this);
  LieOnTop();
  card->SetAnchoredPosition({0, -below_});
  card->node().Get<UI::QueltAppear>()->Play();
}

// Among canvases of one order, the last shown lies above.
void CreatorModal::LieOnTop() {
  std::erase_if(*all, [](const Ref<CreatorModal>& one) { return !one; });
  if (order_ < 0) order_ = canvas->order();
  int highest = order_;
  for (const Ref<CreatorModal>& one : *all) {
    if (one != this && one->canvas && one->canvas->enabled() && one->IsShown())
      highest = std::max(highest, one->canvas->order());
  }
  canvas->SetOrder(highest);
}

void CreatorModal::RaiseClosing() {
  Own<CreatorModal> keep(this);  // the answer may be to let it go
  Closing();
}

void CreatorModal::Destroy() {
  Claim(false);
  if (canvas) DestroyNow(canvas->node());
}

// Held in the canvas's name, which ends at the latest with the program.
void CreatorModal::Claim(bool on) {
  if (claimed_ == on) return;
  claimed_ = on;
  if (on) {
    QueltPointerMode::Hold(this);
    QueltMoveLock::Hold(this);
    if (head) (*Covers)(head->node());
    if (inPlay_ && !EditMode::IsOn()) inPlay->Add(this);
    if (!inPlay_) atWork->Add(this);
  } else {
    inPlay->Remove(this);
    if (atWork->Has(this)) workedAt = Clock::RealTime();
    atWork->Remove(this);
    QueltPointerMode::Drop(this);
    QueltMoveLock::Drop(this);
  }
}

void CreatorModal::Present(bool on) { Claim(on && canvas && canvas->enabled() && IsShown()); }

void CreatorModal::Kicker(std::string_view words) {
  if (!kicker) return;
  kicker->SetText(Text::Upper(words));
  kicker->node().SetActive(!words.empty());
}

void CreatorModal::About(std::string_view name) {
  if (!kicker) return;
  auto& themed = *kicker->node().Get<UI::QueltThemedText>();
  themed.role = TextRole::Body;
  themed.SetColor(ColorRole::TextSecondary);
  kicker->SetWrap(true).SetMaxLines(2).SetText(name);
  kicker->node().SetActive(!name.empty());
}

// ---- its size

void CreatorModal::NeedsWidth(float width) {
  if (!card || UI::QueltPhoneSize::IsPhone()) return;
  card->SetSize(0, UI::QueltPhoneSize::IsTablet() ? std::min(width, Room(*canvas)) : width);
}

void CreatorModal::Hug(float least, float most) {
  if (!card) return;
  FitsContent::Not(*this);
  auto& hug = card->node().Need<CreatorModalHug>();
  hug.modal = this;
  hug.least = least;
  hug.most = most;
  hug.wait = 2;
}

void CreatorModalHug::OnLateFrame() {
  if (wait < 0 || wait-- > 1) return;
  wait = -1;
  const ScrollView* body = modal && modal->body ? modal->body->node().Above<ScrollView>() : nullptr;
  if (!body) return;
  constexpr float Air = 8;
  Box& card = *modal->card;
  Layout::Rebuild(card.node());
  const float wanted = HeightWithAllItHolds(card, *body) + Air;
  const Vector2 size{card.width(), wanted < least ? least : std::min(wanted, most)};
  if (std::abs(card.height() - size.y) < 1) return;
  if (growing_) growing_->Stop();
  if (UI::QueltMotion::Reduced() || !modal->IsShown()) return (void)card.SetSize(size);
  growing_ = Tween::Change(card, card.height(), size.y, UI::QueltMotion::Slow(),
                           [&card](float height) { card.SetSize(1, height); })
                 .SetEase(Ease::OutCubic)
                 .InRealTime();
}

void CreatorModal::FillWindow() {
  if (!body) return;
  if (auto* view = body->node().Above<ScrollView>()) {
    view->vertical = false;
    if (Scrollbar* bar = view->verticalBar()) {
      view->SetVerticalBar(nullptr);
      bar->node().SetActive(false);
    }
    if (auto* fit = view->node().Get<UI::QueltNestedFit>()) DestroyNow(*fit);
    constexpr float Margin = 18;  // into which grounds and scroll bars reach
    view->node().Get<ClipBox>()->SetPadding({-Margin, 0, -Margin, 0});
  }
  if (auto* fitter = body->node().Get<ContentFitter>()) DestroyNow(*fitter);
  Factory::Stretch(*body);
}

}  // namespace Quelt::Creator
