/*
 * Runs one menu on a canvas in the world, which hangs at the left wrist while the wearer looks
 * there, or stands in front of them after a press of the menu button. Show moves it between
 * closed, wrist and front; Refresh fills it from the room's tools, the status lines and the map,
 * at least every half second while it is open. OnLateFrame first decides whether the menu has to
 * open, close or make way, then updates a lent page, the contents and the pose. Create has to run
 * before the menu can appear, and hands it the rig that its placing relies on.
 */
#include "app/room/wrist/QueltWristMenu.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/kit/QueltNearLetters.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/widgets/QueltCounts.h"
#include "app/network/Multiplayer.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/RoomTool.h"
#include "app/room/map/QueltMiniMap.h"
#include "base/AlongGround.h"
#include "base/NamedList.h"
#include "base/PerRun.h"
#include "engine/input/Controllers.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

// Metres for one canvas unit. A lent page is fitted with it too, so its width in metres holds
// while the menu is in front.
constexpr float Scale = QueltWristMenu::MetresWide / QueltWristMenu::UnitsWide;
constexpr Vector2 CellSize{92, 98};
constexpr Vector2 LineSize{198, 56};
constexpr float Gap = 8, MapSide = 238;
constexpr double RefreshSeconds = 0.5;  // scores rise, and moderators mute, while it is open

struct Status {
  std::string id, icon;
  std::function<std::string()> words;
};
struct Known {  // by all who add something, before there is a menu
  NamedList<Status> statuses;
  // Unset leaves the tiles usable; an empty set locks them all, though they still show.
  std::optional<std::set<std::string>> only;
};
PerRun<Known> known;

ButtonVariant VariantOf(const RoomTool& tool) {
  return tool.look == RoomTool::Look::Plain ? ButtonVariant::Secondary : ButtonVariant::Danger;
}

float Radius() { return QueltThemes::Current() ? QueltThemes::Current()->metrics.radiusLarge : 16; }

float AngleBetween(Vector3 a, Vector3 b) {
  // Rounding can push the product of two unit vectors just past 1, where acos gives no number.
  return std::acos(std::clamp(Dot(a.Unit(), b.Unit()), -1.0f, 1.0f)) * ToDegrees;
}

}  // namespace

// ---- what others add

void QueltWristMenu::AddStatus(std::string id, std::string icon, std::function<std::string()> words) {
  // The old row goes, so that the next refresh builds one with the new icon; an existing row would
  // only get new words.
  if (QueltWristMenu* menu = Instance.Get()) {
    std::erase_if(menu->lines_, [&](StatusRow& line) {
      if (line.id != id) return false;
      if (line.row) DestroyNow(*line.row);
      return true;
    });
  }
  known->statuses.Put({std::move(id), std::move(icon), std::move(words)});
}

void QueltWristMenu::OnlyTiles(std::optional<std::set<std::string>> ids) {
  known->only = std::move(ids);
  if (IsOpen()) Instance->Refresh();
}

bool QueltWristMenu::InRoom() { return Multiplayer::InRoom() && PlayerNetworkSetup::Instance.Get(); }

// ---- building

QueltWristMenu& QueltWristMenu::Create(QueltXRRig& rig) {
  // A second call keeps the menu with all that was built and just takes the new rig.
  if (!Instance.Get()) {
    Node& node = Scenes::Kept().Add("QueltWristMenu");
    node.layer = static_cast<uint8_t>(Layers::Number("UI"));
    Instance = node.Add<QueltWristMenu>();
    Instance->rig_ = rig;
    Instance->Build();
  }
  Instance->rig_ = rig;
  return *Instance;
}

void QueltWristMenu::Build() {
  node().Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(1100);
    canvas.textSharpness = 4;
  });
  OverWorld::Set(node(), true);
  node().Add<QueltNearLetters>();
  node().Need<Box>().SetSize({UnitsWide, 300});
  node().Add<RayTester>();
  Image& card = Factory::Panel(node(), "Card", ColorRole::SurfaceSunken, Radius());
  // Anchor and pivot share the lower edge, so the card grows upward as rows come and go.
  card.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetSize({UnitsWide, 300});
  Factory::Column(card, 12, {18, 18, 14, 18}, Align::UpperCenter);
  card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred).SetWidth(ContentFitter::Preferred);
  Image& edge = Factory::Outline(card, "Edge", ColorRole::Border, Radius());
  Factory::Stretch(edge.box());
  // Otherwise the column would give the outline a place among the rows instead of leaving it
  // stretched over the card.
  edge.node().Need<LayoutSize>().SetIgnored(true);
  card_ = card.node();
  QueltVirtualScreen::Nearer->emplace_back(card.box());
  BuildHead(card);
  Box& statuses = Factory::Rect(card, "Statuses");
  Factory::Column(statuses, 6);
  // The 36 units are the card's padding, 18 on either side.
  Factory::Size(statuses, UnitsWide - 36);
  statuses_ = statuses.node();
  BuildMap(card);
  Box& holder = Factory::Rect(card, "Actions");
  Factory::Column(holder, Gap, {}, Align::UpperCenter);
  rowsHolder_ = holder.node();
  constexpr const char* Names[] = {"Row1", "Row2", "Extras", "Row3", "Leading"};
  // Four tiles of 92 with three gaps of 8 take 392 units; two lines of 198 with one gap take 404.
  const auto grid = [](Box& row, Vector2 cell, int columns) {
    row.node().Add<GridLayout>().SetCell(cell).SetSpacing({Gap, Gap}).SetColumns(columns).SetAlign(Align::UpperCenter);
  };
  // A row's index is its Row value, which RowOf and Refresh count on, so names and enum have to
  // keep the same order.
  for (size_t i = 0; i < std::size(rows_); ++i) {
    Box& row = Factory::Rect(holder, Names[i]);
    switch (static_cast<Row>(i)) {
      case Row::Extras: grid(row, CellSize, 4); break;
      case Row::Leading: grid(row, LineSize, 2); break;
      default: Factory::Row(row, Gap, {}, Align::UpperCenter);
    }
    rows_[i] = row.node();
  }
  // Empty until a panel is lent. Refresh and OpenPage find it by this name.
  Factory::Rect(card, "Page");
  // Has to come last: Show switches the card that was built above, and gives the root its scale.
  Show(Shown::Closed);
}

void QueltWristMenu::BuildHead(Node& card) {
  constexpr char32_t BackGlyph = 0xE5C4, CloseGlyph = 0xE5CD;
  Box& head = Factory::Rect(card, "Header");
  Factory::Row(head, 8);
  Factory::Size(head, UnitsWide - 36, 32);
  QueltButton& back =
      Factory::IconButton(head, "Back", BackGlyph, "common.back", ControlSize::Small, ButtonVariant::Ghost);
  // Goes back one step at a time: from a page opened among the leading tools, the first press
  // returns to those tools and the second to the first tiles.
  back.clicked.Listen(Action<>(this, [this] { HasPage() ? ClosePage() : ShowLeading(false); }));
  back.node().SetActive(false);
  back_ = back.node();
  Label& title = Factory::Text(head, "Title", TextRole::Overline, "wrist.title");
  title.SetUpperCase(true);
  if (auto* style = title.node().Get<QueltThemedText>()) style->SetColor(ColorRole::Accent);
  Factory::Size(title, -1, 24, 1);
  title_ = title;
  Factory::IconButton(head, "Close", CloseGlyph, "common.close", ControlSize::Small, ButtonVariant::Ghost)
      .clicked.Listen(Action<>(this, [this] { Show(Shown::Closed); }));
}

void QueltWristMenu::BuildMap(Node& card) {
  Image& frame = Factory::Panel(card, "Map", ColorRole::Surface, Radius() - 4);
  Factory::Size(frame, UnitsWide - 36, MapSide + 12);
  Box& picture = Factory::Rect(frame, "Picture");
  picture.SetSize({MapSide, MapSide});
  picture.node().Add<TextureImage>().pointerTarget = false;
  Image& you = QueltIconSprites::Make(frame, "You", "navigation", 30, QueltThemes::Current()->palette.accent);
  you.pointerTarget = false;
  arrow_ = you.box();
  map_ = frame.node();
  frame.node().SetActive(false);
}

void QueltWristMenu::BuildCells() {
  version_ = RoomTools::Version();
  for (Cell& cell : cells_) {
    // Off at once, because a row shows while one of its children is active, and a cell waiting to
    // be destroyed would still count.
    cell.node->SetActive(false);
    Destroy(*cell.node);  // it may be the one that is pressed
  }
  cells_.clear();
  RoomTools::List tools;
  for (const KeptTool& tool : RoomTools::Of(RoomTool::Group::Rail, RoomTool::Group::Wrist)) {
    if (tool->WristRow() != Row::None) tools.push_back(tool);
  }
  // Cells are laid out in the order they are made. Tools with equal numbers keep the order of the
  // list: 20, 10, 10 becomes the two tens as they came, then the 20.
  std::ranges::stable_sort(tools, {}, [](const KeptTool& tool) { return tool->wrist.order; });
  for (const KeptTool& tool : tools)
    cells_.push_back(tool->WristRow() == Row::Leading ? BuildLine(tool) : BuildTile(tool));
}

QueltWristMenu::Cell QueltWristMenu::BuildTile(const KeptTool& tool) {
  const std::string& words = tool->wrist.label.empty() ? tool->label : tool->wrist.label;
  Box& cell = Factory::Rect(RowOf(tool->WristRow()), tool->id);
  Factory::Size(cell, CellSize.x, CellSize.y, 0, 0);
  Factory::Column(cell, 6, {}, Align::UpperCenter);
  const Action<> press(this, [this, tool] { Press(tool); });
  QueltButton& button = Factory::IconButton(cell, "Button", 0, words, ControlSize::Large, VariantOf(*tool));
  if (Image* icon = button.ShowPicture(tool->icon)) icon->box().SetSize({32, 32});
  Factory::Size(button, 64, 64, 0, 0);
  button.forKeys = false;
  button.clicked.Listen(press);
  Label& label = Factory::Text(cell, "Label", TextRole::Caption, words, {}, Align::UpperCenter);
  label.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  label.pointerTarget = true;
  Factory::Size(label, CellSize.x, 24);
  // The words under the tile can be pressed too. This is a button of its own, so RefreshCell locks
  // every Button below the cell, not just the round one.
  auto& around = label.node().Add<Button>([](Button& made) { made.tinted = made.forKeys = false; });
  around.clicked.Listen(press);
  return {tool, cell.node(), button, label, {}};
}

// With more words than a tile has room for.
QueltWristMenu::Cell QueltWristMenu::BuildLine(const KeptTool& tool) {
  QueltButton& line = Factory::Button(RowOf(Row::Leading), tool->id, tool->label, ButtonVariant::Secondary,
                                      ControlSize::Medium, 0xE429);
  line.ShowPicture(tool->icon);
  line.forKeys = false;
  line.label->SetAlign(AlignX::Left, AlignY::Middle).SetWrap(true).SetOverflow(Overflow::Ellipsis);
  Factory::FillWidth(line);  // as wide as its cell, however long its words are
  Factory::FillWidth(line.label->node());
  line.clicked.Listen(Action<>(this, [this, tool] { Press(tool); }));
  return {tool, line.node(), line, line.label, {}};
}

// Closing comes before the tool's own action. The other way round, Show would close a page that
// the action has just opened with OpenPage.
void QueltWristMenu::Press(const KeptTool& tool) {
  if (!tool->wrist.staysOpen) Show(Shown::Closed);
  if (tool->wrist.press)
    tool->wrist.press();
  else
    RoomTools::Press(tool);
  // For a tool that stays open, its light or face changes now instead of at the next regular look.
  if (IsOpen()) Refresh();
}

void QueltWristMenu::ShowLeading(bool shown) {
  leading_ = shown;
  LocalizedText::Say(title_.Get(), shown ? "tools.title" : "wrist.title");
  Refresh();
}

// ---- what it says

void QueltWristMenu::Refresh() {
  // Set by every refresh, whoever asked for it, so the regular one comes half a second after the
  // latest.
  nextLook_ = Clock::RealTime() + RefreshSeconds;
  const bool inRoom = InRoom(), page = HasPage();
  RefreshStatuses(inRoom);
  // The order matters: new tools need their cells first, then each cell is switched on or off, and
  // only then can a row tell whether it has anything to show.
  if (version_ != RoomTools::Version()) BuildCells();
  for (Cell& cell : cells_) RefreshCell(cell, inRoom);
  for (const Ref<Node>& row : rows_) {
    // The Leading row and the others take turns: with leading_ false, Row1 gives false == false
    // and may show, while Leading gives true == false and is hidden.
    const bool its = (row == rows_[static_cast<size_t>(Row::Leading)]) == leading_;
    row->SetActive(its && std::ranges::any_of(row->children(), [](const Node* one) { return one->active(); }));
  }
  rowsHolder_->SetActive(!page);
  map_->SetActive(!page && mapShown_ && inRoom && !leading_);
  back_->SetActive(page || leading_);
  // On only once the panel has come, not while it is still awaited.
  card_->Child("Page")->SetActive(page_.lent());
}

void QueltWristMenu::RefreshStatuses(bool inRoom) {
  bool any = false;
  for (const Status& status : known->statuses) {
    std::string words;
    // A function that throws costs only its own line: its words stay empty, the line is hidden,
    // and the rest go on.
    try {
      if (inRoom && status.words) words = status.words();
    } catch (...) {
      LogEscaped("QueltWristMenu", std::current_exception());
    }
    auto line = std::ranges::find(lines_, status.id, &StatusRow::id);
    if (line == lines_.end()) {
      // A row is made when there are first words for it. After that it is just switched on and
      // off.
      if (words.empty()) continue;
      Image& row = Factory::Panel(*statuses_, "Status_" + status.id, ColorRole::Surface, 10);
      Factory::Row(row, 8, {12, 12, 6, 6});
      QueltIconSprites::Make(row, "Icon", status.icon, 22, QueltThemes::Current()->palette.accent);
      Label& label = Factory::Text(row, "Words", TextRole::BodySmall);
      Factory::Size(label, 350);
      line = lines_.insert(lines_.end(), {status.id, row.node(), label});
    }
    line->row->SetActive(!words.empty());
    if (!words.empty() && line->words->text() != words) line->words->SetText(words);
    any = any || !words.empty();
  }
  statuses_->SetActive(any);
}

void QueltWristMenu::RefreshCell(Cell& cell, bool inRoom) {
  const RoomTool& tool = *cell.tool;
  // Away from a room, only tools marked atHome remain. A rule for the wrist, where there is one,
  // replaces the tool's general one.
  const bool shown =
      (inRoom || tool.wrist.atHome) && (tool.wrist.shown ? RoomTool::Ask(tool.wrist.shown, true) : tool.IsShown());
  cell.node->SetActive(shown);
  if (!shown) return;
  const bool usable = !known->only || known->only->contains(tool.id);
  for (Button* part : cell.node->AllBelow<Button>()) part->SetInteractable(usable);
  // A Group is added when a tile is first locked. From then on it has to be set each time, or an
  // unlocked tile would stay at 0.35.
  if (auto* group = cell.node->Get<Group>(); group || !usable) cell.node->Need<Group>().SetAlpha(usable ? 1 : 0.35f);
  cell.button->SetSelected(tool.IsLit());
  if (tool.number || tool.badge)
    QueltCounts::Show(*cell.button, tool.number ? tool.number() : 0, tool.badge ? tool.badge() : 0);
  const auto& ask = tool.wrist.face ? tool.wrist.face : tool.face;
  if (!ask) return;
  const RoomTool::Face now = ask();
  // The label alone tells whether a face has changed, so a new icon needs a new label with it to
  // appear.
  if (cell.shows.label == now.label) return;
  cell.button->ShowPicture(now.icon);
  LocalizedText::Say(cell.label.Get(), now.label);
  cell.shows = now;
}

// ---- coming and going

void QueltWristMenu::Show(Shown shown) {
  // Set first, since ClosePage looks at it: when the menu is closing, it gives the page back
  // without a refresh or a glide.
  const Shown before = std::exchange(shown_, shown);
  if (shown == Shown::Closed) ClosePage();
  // Keeps LookAtWrist from opening the menu again while the arm is still raised.
  if (shown == Shown::Closed && before != Shown::Closed) putAway_ = true;
  if (leading_ && shown == Shown::Closed) ShowLeading(false);
  card_->SetActive(shown != Shown::Closed);
  node().SetLocalScale(One * (Scale * (shown == Shown::Wrist ? WristScale : 1)));
  if (shown == Shown::Closed) return;
  Refresh();
  if (!rig_ || !rig_->Head()) return;
  if (shown == Shown::Wrist) return OnTheWrist(true);
  // From the wrist it glides to its place, from closed it is put there at once, and if it was in
  // front already it stays where it is.
  if (before == Shown::Wrist) return Glide(0.3f);
  if (before == Shown::Closed) {
    glideEnds_ = 0;
    Put(Place());
  }
}

// A menu on the wrist comes to the front at the first press and closes at the second.
void QueltWristMenu::Toggle() { Show(shown_ == Shown::Front ? Shown::Closed : Shown::Front); }

void QueltWristMenu::OpenPage(LentPanel::Page page) {
  ClosePage();
  // Asked for before Show, so that Place already uses the distance for a page.
  page_.Ask(std::move(page), *card_->Child("Page")->Get<Box>());
  if (shown_ != Shown::Front) Show(Shown::Front);
  Refresh();
}

void QueltWristMenu::ClosePage(bool tellOwner) {
  if (!HasPage()) return;
  page_.GiveBack(tellOwner);
  LocalizedText::Say(title_.Get(), leading_ ? "tools.title" : "wrist.title");
  if (shown_ == Shown::Closed) return;
  Refresh();
  Glide(0.4f);
}

// ---- each frame

void QueltWristMenu::OnFrame() {
  const bool menu = Controller::Of(Hand::Left).menu;
  // A button held down toggles once: menuHeld_ turns true with the first frame and stays so until
  // it is let go.
  if (menu && !std::exchange(menuHeld_, menu)) Toggle();
  menuHeld_ = menu;
}

void QueltWristMenu::OnLateFrame() {
  if (!rig_ || !rig_->Head()) return;
  MakeWay();
  // Runs while the menu is closed too, as this is what opens it on the wrist.
  LookAtWrist();
  if (shown_ == Shown::Closed) return;
  // After ClosePage, page_ is empty and Keep says false, so the back button leads to the tiles. A
  // page that ended elsewhere, or didn't come in time, says true and closes the menu.
  if (page_.Keep(Scale)) {
    LocalizedText::Say(title_.Get(), HasPage() ? page_.page().title : "wrist.title");
    if (!HasPage()) return Show(Shown::Closed);  // it was closed by its own button: nobody wants the tiles now
    Refresh();
    Glide(0.4f);
  }
  if (Clock::RealTime() >= nextLook_) Refresh();
  shown_ == Shown::Wrist ? OnTheWrist(false) : InFront();
  ShowMap();
}

// A question or a window that a page opens comes on the panel, farther away: the page is back once that is closed.
void QueltWristMenu::MakeWay() {
  const bool panel = InRoom() && QueltVirtualScreen::Instance && QueltVirtualScreen::Instance->IsShowing();
  // Waiting starts only if the panel comes up while a page is open, and lasts until either is
  // gone. A page opened when the panel was already showing stays visible.
  const bool waits = panel && HasPage() && (waits_ || !panelShown_);
  panelShown_ = panel;
  if (waits == std::exchange(waits_, waits)) return;
  Group& card = card_->Need<Group>();
  // Made invisible and untouchable rather than inactive, so that the lent page stays as it is.
  card.SetAlpha(waits ? 0 : 1);
  card.SetBlocksHits(!waits);
}

// The back or the inside of the wrist turned to the eyes.
bool QueltWristMenu::WatchPose(const Node& eye, const Node& hand, bool keep) {
  const Vector3 way = hand.position() - eye.position();
  const float distance = way.Length();
  if (distance < 0.1f || distance > 0.85f || way.y < (keep ? -0.85f : -0.72f)) return false;
  if (AngleBetween(eye.forward(), way) > (keep ? 60 : 45)) return false;
  // Either side of the wrist will do: at 130 degrees, 180 - 130 = 50 is below 60 and passes, while
  // at 90 neither side does.
  const float across = AngleBetween(hand.rotation() * Right, -way), most = keep ? 75 : 60;
  return across < most || 180 - across < most;
}

void QueltWristMenu::LookAtWrist() {
  const Node* hand = rig_->LeftHand();
  const bool seen = hand && hand->shown();  // a lowered hand may be lost
  // A hand lost while the menu is closed doesn't count as lowered, so putAway_ stays as it was.
  if (shown_ == Shown::Front || (!seen && shown_ == Shown::Closed)) {
    held_ = 0;
    return;
  }
  const float time = Clock::RealDelta();
  // A wearer who turns over a thing in their hand isn't looking at their wrist.
  const bool looks = seen && WatchPose(rig_->Head()->node(), *hand, shown_ == Shown::Wrist) &&
                     (shown_ == Shown::Wrist || !rig_->Holds(Hand::Left));
  if (shown_ == Shown::Wrist) {
    // Pointing at the card with the right hand keeps it open even when the eyes leave the wrist.
    // Otherwise it closes after 0.45 seconds without a look.
    lost_ = looks || RayOnCard() ? 0 : lost_ + time;
    if (lost_ > 0.45f) Show(Shown::Closed);
    return;
  }
  // After a tile was pressed, the arm is still up. The menu stays closed until it was lowered, and hides nothing that
  // the tile has opened.
  if (!looks) putAway_ = false;
  // The look has to last more than 0.2 seconds without a break, so an arm that just passes by
  // opens nothing.
  held_ = looks && !putAway_ ? held_ + time : 0;
  if (held_ <= 0.2f) return;
  held_ = lost_ = 0;
  Show(Shown::Wrist);
}

bool QueltWristMenu::RayOnCard() const {
  const Node* hand = rig_->RightHand();
  if (!hand || !hand->shown() || !card_->shown()) return false;
  const Vector3 front = node().forward(), way = hand->forward();
  const float meets = Dot(way, front);
  // A ray almost along the card's plane would divide by next to nothing.
  if (std::abs(meets) < 1e-4f) return false;
  // Where the ray meets the plane: with the plane 0.4 metres ahead and a ray 60 degrees off its
  // normal, 0.4 / 0.5 = 0.8 metres along the ray.
  const float distance = Dot(node().position() - hand->position(), front) / meets;
  if (distance <= 0 || distance > 3) return false;
  const Vector3 at = card_->world().Inverse().Point(hand->position() + way * distance);
  return card_->Get<Box>()->rect().Contains({at.x, at.y});
}

void QueltWristMenu::OnTheWrist(bool snap) {
  const Node* hand = rig_->LeftHand();
  if (!hand) return;
  const Vector3 eye = rig_->Head()->node().position(),
                place = hand->position() + Up * 0.06f + (eye - hand->position()).Unit() * 0.05f;
  // The share of the remaining way depends on the time passed, so it feels alike at any frame
  // rate: about 22% after 1/72 second, 83% after 0.1.
  const float follows = snap ? 1 : Clamp01(1 - std::exp(-18 * Clock::RealDelta()));
  Put({Lerp(node().position(), place, follows), Slerp(node().rotation(), Quaternion::Looking(place - eye), follows)});
}

QueltWristMenu::Pose QueltWristMenu::Place() {
  const Node& eye = rig_->Head()->node();
  const Vector3 ahead = HeadingOf(eye.rotation());
  const bool page = HasPage();
  const Vector3 place = eye.position() + ahead * (page ? PageAhead : Ahead) - Up * (page ? PageBelow : Below);
  // Noted for InFront, which measures from here how far the wearer has moved or turned.
  placedFrom_ = eye.position();
  placedForward_ = ahead;
  return {place, Quaternion::Looking(place - eye.position())};
}

// World poses are set as local ones, which holds as long as the node has no moved parent. The
// scale is the one Show has set.
void QueltWristMenu::Put(const Pose& pose) { node().SetLocalPose(pose.position, pose.rotation, node().localScale()); }

void QueltWristMenu::Glide(float seconds) {
  glideFrom_ = {node().position(), node().rotation()};
  glide_ = seconds;
  glideEnds_ = Clock::RealTime() + seconds;
}

void QueltWristMenu::InFront() {
  const double now = Clock::RealTime();
  if (glideEnds_ > 0) {
    // With 0.1 of 0.4 seconds left, 0.75 of the time has passed, which SmoothStep turns into about
    // 0.84 of the way.
    const float way = SmoothStep(0, 1, 1 - static_cast<float>(glideEnds_ - now) / glide_);
    if (now >= glideEnds_) glideEnds_ = 0;  // there, however long the last frame took
    // Worked out anew each frame, so the glide ends where the wearer is by then, not where they
    // were at its start.
    const Pose to = Place();
    return Put({Lerp(glideFrom_.position, to.position, way), Slerp(glideFrom_.rotation, to.rotation, way)});
  }
  const Node& eye = rig_->Head()->node();
  const Vector3 look = AlongGround(eye.forward()), moved = eye.position() - placedFrom_;
  // The menu stands still until the wearer has turned, walked, or sat down or risen far enough.
  // Looking straight up or down leaves no direction along the ground, so the turn isn't judged
  // then.
  if ((look.Length() > 0.01f && AngleBetween(look, placedForward_) > FollowAngle) ||
      AlongGround(moved).Length() > FollowMetres || std::abs(moved.y) > 0.35f)
    Glide(0.4f);
}

void QueltWristMenu::ShowMap() {
  QueltMiniMap* map = map_->shown() ? QueltMiniMap::Instance.Get() : nullptr;
  if (!map) return;
  // Asks for twice the side in units, 476 for 238. If nothing is returned, the last picture stays.
  if (const Own<RenderTarget> taken = map->TakenFor(static_cast<int>(MapSide) * 2))
    map_->Child("Picture")->Get<TextureImage>()->SetTexture(Own<Texture>(taken));
  arrow_->node().SetLocalRotation(Quaternion::Euler({0, 0, -rig_->Yaw()}));
}
