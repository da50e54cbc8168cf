/*
 * Draws a dialogue as cards joined by curves on a board that can be zoomed, and lets steps be
 * added, moved, linked and removed there. Signals from the studio lead to Follow, which refreshes
 * the places and marks the map stale; the next frame's Work then builds cards and links around the
 * visible part. Edits go the other way, through the studio's Do. Places in the dialogue have y
 * counting down and the board has it counting up, so values pass through Flipped, or have y
 * negated, on their way between the two.
 */
#include "app/activity/dialogues/studio/DialogueMap.h"

#include "app/activity/dialogues/studio/DialogueKinds.h"
#include "app/activity/dialogues/studio/DialogueStudio.h"
#include "app/activity/dialogues/studio/DialogueWording.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/MapCard.h"
#include "app/interface/panels/Picker.h"
#include "app/interface/screen/FingerReach.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr Color Plain{0.333f, 0.412f, 0.490f, 1}, Chosen{0.133f, 0.827f, 0.933f, 1}, Yes{0.204f, 0.827f, 0.600f, 1},
    No{0.984f, 0.749f, 0.141f, 1};
constexpr double MostInFrame = 0.003;  // seconds, for new cards

// An unnamed port gives the plain colour, yes and no have their own, and any other name takes the
// colour that a link being pulled has too.
Color ColourOf(std::string_view port) {
  return port.empty() ? Plain : port == DialogueNode::Yes ? Yes : port == DialogueNode::No ? No : Chosen;
}

// Places of a dialogue count down, those of boxes up.
Vector2 Flipped(Vector2 place) { return {place.x, -place.y}; }

// Does the map's work each frame, and hears clicks beside all cards.
class DialogueGround final : public Component, public ClickHandler {
 public:
  Ref<DialogueMap> map;
  void OnLateFrame() override {
    if (map) map->Work();
  }
  void OnPointerClick(PointerEvent& event) override {
    // A drag that ends on the ground keeps the selection; a plain click clears it.
    if (map && !event.dragging) map->studio().Select({});
  }
};

// In a small window it is smaller, and stands beside the buttons for the zoom.
void FitDock(const ZoomBoard& board) {
  constexpr float Edge = 12;
  Box &dock = *board.node().Child("Dock")->Get<Box>(), &zoom = *board.node().Child("Zoom")->Get<Box>();
  // Positions count from the middle of the board. With a board of 1000, a zoom box of 150 and a
  // dock of 800, room is 814. Centred, the dock would leave 100 on each side, less than the 174
  // needed, so its middle goes to 12 + 400 - 500 = -88 and its left edge is 12 from the board's.
  // With a board of 600, room is 414, and the dock shrinks to about 0.52.
  const float whole = board.node().Get<Box>()->width(), room = whole - zoom.width() - 3 * Edge, wide = dock.width();
  // Before the first layout the widths aren't known yet, and wide is also a divisor below.
  if (whole <= 0 || wide <= 1) return;
  const bool beside = (whole - wide) / 2 < zoom.width() + 2 * Edge;
  dock.SetAnchoredPosition({beside ? Edge + std::min(wide, room) / 2 - whole / 2 : 0, Edge});
  dock.node().SetLocalScale(One * std::min(1.0f, room / wide));
}

// A kind of steps on the dock: a click adds one, dragging it places it.
class DialogueDockEntry final : public Component,
                                public DragReadyHandler,
                                public DragBeginHandler,
                                public DragHandler,
                                public DragEndHandler,
                                public DragCancelHandler {
 public:
  Ref<DialogueMap> map;
  std::string type;
  void OnDragReady(PointerEvent&) override {}
  void OnDragBegin(PointerEvent&) override {
    Node& canvas = map->studio().window().stage().node();
    const DialogueKinds::Kind& kind = DialogueKinds::Of(type);
    Box& ghost = CreatorUI::Pill(canvas, DialogueKinds::Name(type), CreatorUI::C(ColorRole::SurfaceRaised), kind.colour,
                                 TextRole::BodyStrong);
    ghost.node().name = "Ghost";
    // The ghost lies under the pointer and would otherwise catch the hits meant for what is
    // beneath it.
    ghost.node().Add<Group>([](Group& group) { group.SetBlocksHits(false); });
    CreatorUI::Loose(ghost);
    ghost.SetAnchors({0, 0}).SetPivot({0.5f, 0.5f}).SetSize({140, 36});
    ghost_ = ghost;
  }
  void OnDrag(PointerEvent& event) override {
    Box* around = ghost_ ? ghost_->node().parent()->Get<Box>() : nullptr;
    const auto at = around ? event.PointOn(*around) : std::nullopt;
    // The ghost is anchored to the lower left corner, while the point is measured in the parent's
    // own rect. If that rect begins at -500, a pointer at -100 gives 400.
    if (at) ghost_->SetAnchoredPosition(*at - Vector2{around->rect().x, around->rect().y});
  }
  void OnDragCancel(PointerEvent&) override {
    if (ghost_) Destroy(ghost_->node());
  }
  void OnDragEnd(PointerEvent& event) override {
    if (ghost_) Destroy(ghost_->node());
    // There is no place when the pointer is not over the board, and then letting go adds nothing.
    // Otherwise the pointer ends up a little inside the new card: a board place of (300, -200)
    // flips to (300, 200), and the step is put at (260, 180).
    const auto place = map ? map->board().PlaceAt(event.position) : std::nullopt;
    if (place) map->Add(type, Flipped(*place) - Vector2{40, 20});
  }

 private:
  Ref<Box> ghost_;
};

}  // namespace

DialogueMap::DialogueMap(DialogueStudio& studio) : studio_(studio) {
  ZoomBoard& board = ZoomBoard::Build(studio.window().stage(), "Map");
  board_ = board;
  board.bounds = [this] { return Bounds(); };
  board.cards = [this] { return Cards(); };
  board.foot = 80;  // the dock
  board.node().Add<DialogueGround>([this](DialogueGround& ground) { ground.map = this; });
  // A box of one unit at the upper left corner of the content, so the curves can use the same
  // flipped places as the cards.
  Box& links = Factory::Rect(*board.content, "Links");
  links.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({1, 1}).SetAnchoredPosition({});
  curves_ = links.node().Add<QueltCurves>();
  BuildStart();
  BuildDock();
  studio.Rewritten.Listen(this, &DialogueMap::Follow);
  studio.Looked.Listen(this, &DialogueMap::Follow);
  studio.Typed.Listen(this, &DialogueMap::FollowWords);
  // Follow has to come before Fit, which needs the places to work out the bounds.
  Follow();
  Fit();
}

void DialogueMap::BuildStart() {
  Box& start = MapCard::BuildEnd(*board_->content, "Start", "dialogues.start", MapCard::Side::Right);
  // The start is no node, so its marker serves both as the step and as the port. Link and
  // OfferSteps get it in this form.
  DialoguePort& port = DialoguePort::Build(start, *this, DialogueDef::StartMarker, DialogueDef::StartMarker);
  port.node().Get<Box>()->SetAnchors({1, 0.5f}).SetAnchoredPosition({});
  start_ = start;
}

void DialogueMap::BuildDock() {
  Box& dock = Factory::Panel(*board_, "Dock", ColorRole::Surface, 14).box();
  CreatorUI::Loose(Factory::Outline(dock, "Edge", ColorRole::Border, 14));
  Factory::Row(dock, 4, {8, 8, 8, 8});
  dock.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);
  dock.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetSize({1, 60}).SetAnchoredPosition({0, 12});
  for (const DialogueKinds::Kind& kind : DialogueKinds::Palette) {
    if (!kind.ready) continue;
    // An own string, since it is copied into the click and the drag entry below. A click adds the
    // kind without a place, so Add finds one; a drag brings its own.
    const std::string type(kind.type);
    QueltButton& entry =
        CreatorUI::Button(dock, "dialogues.node." + type, ButtonVariant::Ghost, kind.icon,
                          {this, [this, type] { Add(type); }}, ControlSize::Small, "dialogues.node." + type + ".hint");
    entry.node().name = "Add_" + type;
    if (entry.iconImage) entry.iconImage->SetColor(kind.colour);
    entry.node().Add<DialogueDockEntry>([&](DialogueDockEntry& made) {
      made.map = this;
      made.type = type;
    });
  }
}

void DialogueMap::Show(bool on) {
  if (board_->node().active() == on) return;
  // Switched on before Follow, which does little more than set stale_ while the board is inactive.
  // That is also why showing the map has to follow again: changes made meanwhile were not taken
  // over.
  board_->node().SetActive(on);
  if (on) Follow();
}

// ---- what lies where

void DialogueMap::Follow() {
  stale_ = true;
  if (!board_->node().active()) return;
  if (chosen_ != studio_->selected()) ShowChosen();
  chosen_ = studio_->selected();
  const DialogueDef& dialogue = studio_->dialogue();
  looks_.clear();
  places_.clear();
  // Stored places go in first, and try_emplace doesn't replace them, so the computed places below
  // fill in just the steps without one. Entries with fewer than two numbers count as missing.
  for (const auto& [step, place] : dialogue.layout) {
    if (place.size() >= 2) places_.try_emplace(step, Vector2{place[0], place[1]});
  }
  std::set<std::string_view> steps;
  for (const DialogueNode& node : dialogue.nodes) {
    steps.insert(node.id);
    places_.try_emplace(node.id, DialogueSteps::PlaceOf(dialogue, node.id));
  }
  places_.try_emplace(DialogueDef::StartMarker, DialogueSteps::PlaceOf(dialogue, DialogueDef::StartMarker));
  start_->SetAnchoredPosition(Flipped(places_[DialogueDef::StartMarker]));
  for (auto card = cards_.begin(); card != cards_.end();) {
    // Cards stay if their step still exists, so that they needn't be built again. An entry whose
    // card is already gone is dropped too, and BuildCards makes a new one when it is needed.
    if (card->second && steps.contains(card->first)) {
      ++card;
      continue;
    }
    if (card->second) Destroy(card->second->node());
    card = cards_.erase(card);
  }
}

// Only words of one step are different.
void DialogueMap::FollowWords(const std::string& place) {
  // The step's id is what comes before the first of these signs: "s3#1" gives "s3". Without any of
  // them the whole text is the id.
  const std::string step = place.substr(0, place.find_first_of("#/|%"));
  const DialogueNode* node = studio_->dialogue().Node(step);
  if (node && !places_.contains(step)) return Follow();  // the first letter of an answer has made its line
  // The old look has to go first, or LookOf would give it back unchanged. It is dropped even if
  // the step has no card yet, since AreaOf takes the size from it.
  looks_.erase(step);
  const auto card = cards_.find(step);
  if (node && card != cards_.end() && card->second) card->second->Show(LookOf(*node));
}

// With the dots at its right edge.
Rect DialogueMap::WithDots(Rect card) {
  card.width += UI::FingerReach::BesideCard() + UI::FingerReach::Dot() / 2;
  return card;
}

Vector2 DialogueMap::PlaceOf(const std::string& step) const {
  const auto place = places_.find(step);
  return place == places_.end() ? Vector2() : place->second;
}

// Looks are made when first asked for and then kept, because sizes are needed many times over, for
// the bounds, the links and the hits. Follow clears them all, FollowWords just one.
const DialogueCardLook& DialogueMap::LookOf(const DialogueNode& node) {
  const auto known = looks_.find(node.id);
  return known == looks_.end() ? looks_.emplace(node.id, DialogueCardLook::Of(*studio_, node, zoom())).first->second
                               : known->second;
}

Rect DialogueMap::AreaOf(const DialogueNode& node) {
  const DialogueCardLook& look = LookOf(node);
  const Vector2 place = PlaceOf(node.id);
  // A step's place is its upper left corner, but a Rect begins at the bottom. A place of (100, 50)
  // and a height of 80 give y = -130 and a top of -50.
  return {place.x, -place.y - look.Height(), look.Width(), look.Height()};
}

ZoomBoard::Cards DialogueMap::Cards() {
  const DialogueDef& dialogue = studio_->dialogue();
  ZoomBoard::Cards now;
  const auto choose = [&](const std::string& step) {
    if (const DialogueNode* node = dialogue.Node(step)) now.chosen.push_back(WithDots(AreaOf(*node)));
  };
  choose(studio_->selected());
  // The steps that the selected one leads to count as chosen as well.
  for (const DialogueLink& link : dialogue.links) {
    if (link.from == studio_->selected()) choose(link.to);
  }
  for (const DialogueNode& node : dialogue.nodes) now.all.push_back(WithDots(AreaOf(node)));
  return now;
}

Rect DialogueMap::Bounds() {
  // Begins with the start, so a dialogue without steps has bounds too. Its place is the middle of
  // its left edge: at (0, 0) it covers 0 to 72 across and -18 to 18 upwards.
  Vector2 from = Flipped(PlaceOf(DialogueDef::StartMarker)) - Vector2{0, 18}, to = from + Vector2{72, 36};
  for (const DialogueNode& node : studio_->dialogue().nodes) {
    const Rect area = WithDots(AreaOf(node));
    from = {std::min(from.x, area.x), std::min(from.y, area.y)};
    to = {std::max(to.x, area.right()), std::max(to.y, area.top())};
  }
  return {from.x, from.y, to.x - from.x, to.y - from.y};
}

std::string DialogueMap::StepAt(Vector2 place) {
  const std::vector<DialogueNode>& nodes = studio_->dialogue().nodes;
  // Backwards, so that where cards overlap the later step wins.
  for (auto node = nodes.rbegin(); node != nodes.rend(); ++node) {
    const Rect area = AreaOf(*node);
    // Reaches 12 further to the left, as links end 6 before the card: for a card at 100, a link
    // let go at 90 still finds it.
    if (Rect{area.x - 12, area.y, area.width + 12, area.height}.Contains(place)) return node->id;
  }
  return {};
}

void DialogueMap::Fit() {
  // The fit needs sizes that are up to date.
  Layout::Update();
  board_->Fit(ZoomBoard::Readable);
  ShowChosen();
}

// ---- building only what is seen

void DialogueMap::Work() {
  FitDock(*board_);
  const Rect seen = board_->Seen();
  const bool left =
      seen.x < drawn_.x || seen.y < drawn_.y || seen.right() > drawn_.right() || seen.top() > drawn_.top();
  if (!stale_ && !left && complete_) return;
  if (stale_ || left) {
    // Draws 30% more on each side, so small movements cost nothing. A view of 1000 by 600 gives an
    // area of 1600 by 960, and the map can be moved by 300 sideways before it has to draw again.
    const Vector2 margin{seen.width * 0.3f, seen.height * 0.3f};
    drawn_ = {seen.x - margin.x, seen.y - margin.y, seen.width + 2 * margin.x, seen.height + 2 * margin.y};
  }
  BuildCards();
  if (stale_ || left) DrawLinks();
  // Reset last, because BuildCards reads it to know whether existing cards need their look again.
  stale_ = false;
}

void DialogueMap::BuildCards() {
  // Limits just the making of new cards. The time is checked before a card is begun, so a long one
  // can go over it. Cards left over set complete_ to false, and Work comes back for them in the
  // next frame.
  const double until = Clock::SinceStart() + MostInFrame;
  complete_ = true;
  for (const DialogueNode& node : studio_->dialogue().nodes) {
    const Vector2 place = PlaceOf(node.id);
    // A rough square of 250 is enough here and saves working out the look of steps far away.
    const bool wanted = Overlap(drawn_, {place.x, -place.y - 250, 250, 250});
    const auto known = cards_.find(node.id);
    DialogueMapCard* card = known == cards_.end() ? nullptr : known->second.Get();
    // Cards out of sight are kept and put offstage, not destroyed, so coming back to them is
    // cheap.
    if (card) card->node().Get<Box>()->SetOffstage(!wanted);
    if (!wanted || (card && !stale_)) continue;
    if (!card) {
      if (Clock::SinceStart() > until) {
        complete_ = false;
        continue;
      }
      card = &DialogueMapCard::Build(*board_->content, *this, node.id);
      cards_[node.id] = *card;
    }
    card->node().Get<Box>()->SetAnchoredPosition(Flipped(place));
    card->Show(LookOf(node));
  }
}

void DialogueMap::DrawLinks() {
  const DialogueDef& dialogue = studio_->dialogue();
  std::unordered_map<std::string_view, const DialogueNode*> nodes;
  for (const DialogueNode& node : dialogue.nodes) nodes.try_emplace(node.id, &node);
  std::vector<QueltCurves::Curve> curves;
  const auto add = [&](Vector2 from, const std::string& to, Color colour, float width) {
    if (!nodes.contains(to)) return;
    // The arrow ends just before the card's left edge, at the height of its entry.
    const Vector2 end = PlaceOf(to) + Vector2{-6, DialogueCardLook::EntryY};
    // Curves swing out sideways beyond their ends, hence 200 more on each side. From (300, 100) to
    // (500, 160) the area is x 100 to 700 and y -160 to -99. The extra 1 in height keeps a level
    // link from having an area without height.
    const float left = std::min(from.x, end.x) - 200, upper = -std::min(from.y, end.y);
    const Rect around{left, -std::max(from.y, end.y), std::abs(from.x - end.x) + 400, 0};
    if (Overlap(drawn_, {around.x, around.y, around.width, upper - around.y + 1}))
      curves.push_back({.from = Flipped(from), .to = Flipped(end), .colour = colour, .width = width, .arrow = true});
  };
  add(PlaceOf(DialogueDef::StartMarker) + Vector2{start_->width(), 0}, dialogue.start, Plain, 2);
  for (const DialogueLink& link : dialogue.links) {
    const auto from = nodes.find(link.from);
    if (from == nodes.end()) continue;
    // A port that the card doesn't show has no exit, and its link isn't drawn.
    const std::optional<Vector2> exit = LookOf(*from->second).Exit(link.port);
    const bool chosen = link.from == studio_->selected() || link.to == studio_->selected();
    if (exit) add(PlaceOf(link.from) + *exit, link.to, ColourOf(link.port), chosen ? 3 : 2);
  }
  // Already in board places, unlike the others, so it isn't flipped. It is added here because
  // SetAll gets the whole list each time.
  if (pulled_) curves.push_back(*pulled_);
  curves_->SetAll(std::move(curves));
}

// ---- changing it

void DialogueMap::Add(const std::string& type, std::optional<Vector2> place) {
  const Rect seen = board_->Seen();
  // Where a step goes if no place is given: the middle of the view, moved by half a card's width
  // of 250. A view centred on (400, -300) gives (275, 260).
  const Vector2 middle = Flipped(seen.center()) - Vector2{125, 40};
  std::string added;
  studio_->Do([&](DialogueDef& dialogue) {
    DialogueSteps steps(dialogue, [&](const std::string& step) {
      // Heights come from the looks known so far, and 120 stands in for a step that has none yet.
      const auto look = looks_.find(step);
      return look == looks_.end() ? 120 : look->second.Height();
    });
    added = steps.Add(type, place, studio_->selected(), middle);
  });
  studio_->Write(added);
}

void DialogueMap::Remove() {
  const std::string step = studio_->selected();
  // With nothing selected the dialogue stays untouched, but Looked is still raised.
  if (!step.empty()) studio_->Do([&](DialogueDef& dialogue) { DialogueSteps(dialogue).Remove(step); });
  studio_->Looked();
}

void DialogueMap::Double() {
  std::string copy;
  studio_->Do([&](DialogueDef& dialogue) { copy = DialogueSteps(dialogue).Double(studio_->selected()); });
  studio_->Select(copy);
}

// Called while a card is dragged: just places_ and the card change, and the links follow at once.
// The dialogue learns the place in Drop, so a drag becomes one change and not hundreds. A Follow
// in between would put the stored place back.
void DialogueMap::Move(const std::string& step, Vector2 place) {
  places_[step] = place;
  if (const auto card = cards_.find(step); card != cards_.end() && card->second)
    card->second->node().Get<Box>()->SetAnchoredPosition(Flipped(place));
  DrawLinks();
}

void DialogueMap::Drop(const std::string& step) {
  const Vector2 place = PlaceOf(step);
  studio_->Do([&](DialogueDef& dialogue) { DialogueSteps(dialogue).Put(step, place); });
}

void DialogueMap::Link(const std::string& from, const std::string& port, const std::string& to) {
  // Tried on a copy first, so that a link which DialogueSteps turns down doesn't go through Do at
  // all.
  DialogueDef changed = studio_->dialogue();
  if (DialogueSteps(changed).Link(from, port, to))
    studio_->Do([&](DialogueDef& dialogue) { DialogueSteps(dialogue).Link(from, port, to); });
}

// ---- pulling links

void DialogueMap::Pull(const DialoguePort& port, const PointerEvent& event) {
  const auto corners = port.dot->box().Corners();
  // Two opposite corners give the middle of the dot, whatever its scale.
  const Vector2 from = board_->PlaceOf((corners[0] + corners[2]) * 0.5f);
  const auto to = board_->PlaceAt(event.position);
  // Off the board the last curve stays as it was.
  if (to) pulled_ = QueltCurves::Curve{.from = from, .to = *to, .colour = Chosen, .width = 2.5f, .arrow = true};
  DrawLinks();
}

void DialogueMap::Let(const DialoguePort& port, const PointerEvent& event) {
  // The pulled curve goes first, since each of the ways out below would otherwise leave it
  // hanging.
  pulled_.reset();
  DrawLinks();
  const auto place = board_->PlaceAt(event.position);
  if (!place) return;
  const std::string target = StepAt(*place);
  if (!target.empty()) return Link(port.step, port.port, target);
  OfferSteps(port.step, port.port, event.position, Flipped(*place));
}

void DialogueMap::Abandon() {
  pulled_.reset();
  // Nothing was linked; Follow marks the map stale, so the next Work draws the links without the
  // pulled one.
  Follow();
}

// Offers the possible next steps: a new one, or one that exists.
void DialogueMap::OfferSteps(const std::string& step, const std::string& port, Vector2 pixel,
                             std::optional<Vector2> place) {
  std::vector<Picker::Group> groups(2);
  groups[0].titleKey = "dialogues.map.new";
  groups[1].titleKey = "dialogues.map.there";
  for (const DialogueKinds::Kind& kind : DialogueKinds::Palette) {
    if (!kind.ready) continue;
    const std::string hint = QueltLoc::Get("dialogues.node." + std::string(kind.type) + ".hint");
    // The plus marks a row as a new step of that type, and the callback below tells it from the id
    // of an existing step by this sign.
    groups[0].rows.push_back(
        {"+" + std::string(kind.type), DialogueKinds::Name(kind.type), hint, std::string(kind.icon)});
  }
  const DialogueDef& dialogue = studio_->dialogue();
  for (const DialogueNode& node : dialogue.nodes) {
    if (node.id == step) continue;
    groups[1].rows.push_back({node.id, DialogueWording::Summary(studio_->language(), dialogue, node), "",
                              std::string(DialogueKinds::Of(node.type).icon)});
  }
  const bool isStart = step == DialogueDef::StartMarker;
  const std::string now = isStart ? dialogue.start : dialogue.Next(step, port);
  std::optional<Picker::Row> nowhere;
  // Offered just if the port leads somewhere now. Its empty id reaches Link as an empty target.
  // The start doesn't get this row.
  if (!isStart && !now.empty()) nowhere = {"", QueltLoc::Get("dialogues.map.nowhere"), "", "close"};
  Picker::OpenAt(*board_, pixel,
                 {.groups = std::move(groups),
                  .chosen = now,
                  .last = std::move(nowhere),
                  .pick = {this, [this, step, port, place](const std::string& picked) {
                             if (!picked.starts_with('+')) return Link(step, port, picked);
                             std::string added;
                             studio_->Do([&](DialogueDef& open) {
                               DialogueSteps steps(open);
                               // The start has no node to insert behind, so the step is added to
                               // its right and then linked by hand; for other ports Insert does
                               // both.
                               if (step == DialogueDef::StartMarker) {
                                 added = steps.Add(picked.substr(1), place, {}, PlaceOf(step) + Vector2{140, 0});
                                 steps.Link(step, port, added);
                               } else {
                                 added = steps.Insert(picked.substr(1), {step, port});
                               }
                               // Puts the card so that its entry, and not its upper edge, is level
                               // with the point where the link was let go.
                               if (place) steps.Put(added, *place - Vector2{0, DialogueCardLook::EntryY});
                             });
                             studio_->Write(added);
                           }}});
}

}  // namespace Quelt::Creator
