/*
 * Shows a host everybody in the room as cards in columns, by role or, in a setup without roles, by
 * team, and lets the host move them. Events only mark the board as stale through Refresh;
 * OnLateFrame rebuilds it with Fill once nobody is busy with it, so several changes in one frame
 * cost one rebuild. Dropping a card, its menu and its team dot all end in People::Assign, and the
 * board is not changed by hand: it follows when the change of role or team comes back as an event.
 * What people are doing is refreshed separately, without a rebuild.
 */
#include "app/activity/roles/QueltHostView.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/FootInHead.h"
#include "app/interface/panels/PageRefill.h"
#include "app/interface/panels/SideScroll.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "app/interface/widgets/lists/QueltReorder.h"
#include "app/people/players/PlayerFace.h"
#include "base/Text.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Menu = UI::QueltContextMenu;
using Net = QueltCreatorNet;
using People = QueltPlayers;

namespace {

constexpr float BoardWidth = 1400, LeastBoard = 860, EachColumn = 320;

float ColumnWidth() { return UI::QueltPhoneSize::IsPhone() ? 300 : 220; }  // names stand whole, and the rest scrolls

// A card in the hand: the pointer carries a copy of it to the columns. A finger that goes up or down without holding it
// first scrolls the list.
class PersonCard final : public Component,
                         public DragReadyHandler,
                         public DragBeginHandler,
                         public DragHandler,
                         public DragEndHandler,
                         public DragCancelHandler,
                         public ClickHandler {
 public:
  int32_t actor = 0;
  Ref<QueltHostView> board;
  Ref<Box> layer;

  // The card takes the drag in place of the list around it, so it passes this on for the list to
  // be ready to scroll.
  void OnDragReady(PointerEvent& event) override {
    if (ScrollView* list = node().Above<ScrollView>()) list->OnDragReady(event);
  }
  void OnDragBegin(PointerEvent& event) override {
    if (!board || !layer) return;
    // Only a finger can scroll by dragging a card; other pointers pick it up at once.
    ScrollView* list = event.kind == PointerEvent::Touch ? node().Above<ScrollView>() : nullptr;
    const Vector2 way = event.position - event.pressPosition;
    const bool isHeld = Clock::RealTime() - event.pressedAt >= UI::QueltReorder::HoldSeconds;
    // All of these must hold for the list to take over. A quick move of (4, -12) scrolls a list
    // that overflows, while (12, 4), or any move after the hold, picks up the card.
    if (list && list->Overflow().y > 0 && !isHeld && std::abs(way.y) > std::abs(way.x)) {
      // Naming the list as what is dragged also keeps DropColumn from taking this for a card.
      event.dragged = list->node();
      return list->OnDragBegin(event);
    }
    // Holds back Fill, which would destroy this card in the middle of the drag.
    board->dragging = true;
    Node& ghost = node().CopyHidden(&layer->node());
    // The copy is still hidden here, so it loses its card part before it can act as a second card.
    DestroyNow(*ghost.Get<PersonCard>());
    CreatorUI::Loose(ghost);
    auto& look = ghost.Need<Group>();
    look.SetAlpha(0.85f);
    // Otherwise the copy under the pointer would catch the drop meant for the column below it.
    look.SetBlocksHits(false);
    const Vector2 size = node().Get<Box>()->size();
    // The copy is no longer laid out by a row, so it gets the size of the original. The anchors in
    // the middle suit OnDrag, which counts from the layer's centre.
    ghost.Get<Box>()->SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetSizeDelta(size);
    ghost.SetActive(true);
    *ghost_ = ghost;
    OnDrag(event);
  }
  void OnDrag(PointerEvent& event) override {
    const auto at = layer && *ghost_ ? event.PointOn(*layer) : std::nullopt;
    // Where the layer reaches from 0 to 1000, a pointer at 700 gives 700 - 500 = 200 from the
    // centre. With no point on the layer the copy stays where it was.
    if (at) (*ghost_)->Get<Box>()->SetAnchoredPosition(*at - layer->rect().center());
  }
  void OnDragEnd(PointerEvent&) override { Drop(); }
  void OnDragCancel(PointerEvent&) override { Drop(); }
  // A card that vanishes during a drag gets no proper end of it, so the copy and the board's flag
  // are cleared here too. Drop may run more than once.
  void OnDisable() override { Drop(); }
  void OnPointerClick(PointerEvent& event) override {
    if (board && !event.dragging) board->OpenMenu(actor, event.position);
  }

 private:
  void Drop() {
    if (*ghost_) Destroy(**ghost_);
    *ghost_ = nullptr;
    if (board) board->dragging = false;
  }
  Live<Ref<Node>> ghost_;
};

class DropColumn final : public Component, public DropHandler {
 public:
  std::string column;
  Ref<QueltHostView> board;
  void OnDrop(PointerEvent& event) override {
    // What was dragged may be something else, such as a list being scrolled; then there is no card
    // and nothing happens.
    const auto* card = event.dragged ? event.dragged->Get<PersonCard>() : nullptr;
    if (card && board) board->Move(card->actor, column);
  }
};

// A limit for the room goes before one per team. Without it, 2 per team and 3 teams give 6, and 2
// with no teams give 2. A result of 0 means that no limit is shown.
int Capacity(const RoleDef& role) {
  if (role.limit.room > 0) return role.limit.room;
  return std::max(role.limit.perTeam, 0) * std::max(static_cast<int>(People::Setup().teams.size()), 1);
}

bool OnlyTeams() { return !People::Setup().HasRoles(); }

// Colour alone says nothing to some.
void AddLetter(Image& dot, const std::string& team) {
  ::Label& label = CreatorUI::Words(dot, Text::Cut(Text::Upper(team), 1), TextRole::Overline, ColorRole::TextOnAccent);
  label.SetWrap(false).SetTags(false).SetAlign(AlignX::Center, AlignY::Middle).pointerTarget = false;
  Factory::Stretch(label.box());
}

// Empty for somebody without a role or team, which matches the empty id of the first column.
std::string_view ColumnOf(const RoomPlayer* player) {
  return OnlyTeams() ? People::TeamOf(player) : People::RoleOf(player);
}

}  // namespace

// The instance is set in OnCreate, not here, so that has to have run by the time Add returns.
QueltHostView& QueltHostView::Ensure() {
  if (!instance_) Scenes::Kept().Add("QueltHostView").Add<QueltHostView>();
  return *instance_;
}

void QueltHostView::OnCreate() {
  instance_ = this;
  const Action<> refresh(&QueltHostView::Refresh);
  People::SetupChanged->Listen(refresh);
  const auto hear = [](RoomPlayer&) { Refresh(); };
  Net::PlayerArrived->Listen(Action<RoomPlayer&>(hear));
  Net::PlayerLeft->Listen(Action<RoomPlayer&>(hear));
  Net::AwayChanged->Listen(Action<RoomPlayer&>(hear));
  // Players carry other values as well; only those that decide the column or the team dot call for
  // a rebuild.
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>([](RoomPlayer*, const RoomTable& changes) {
    if (changes.Find(RoleDesk::Role) || changes.Find(RoleDesk::Team)) Refresh();
  }));
  started_->Changed.Listen(refresh);
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    if (!in) Close();
  }));
}

bool QueltHostView::IsOpen() { return instance_ && instance_->modal_ && instance_->modal_->IsShown(); }

// Only leaves a mark, so it may be called often. Before the board was first made there is nothing
// to mark, as Open fills it anyway.
void QueltHostView::Refresh() {
  if (instance_) instance_->stale_ = true;
}

// Filled before it is shown, whatever the mark says, so old content does not appear first.
void QueltHostView::Open() {
  QueltHostView& board = Ensure();
  if (!board.modal_) board.Build();
  board.Fill();
  board.modal_->Show(true);
}

void QueltHostView::Close() {
  if (IsOpen()) instance_->modal_->Show(false);
}

// Runs once. The buttons are kept as nodes because the footer outlives each refill, and
// FillColumns only switches them on or off.
void QueltHostView::Build() {
  modal_ = CreatorUI::MakeModal("QueltHostView", "players.host.title", BoardWidth, 820);
  modal_->InPlay();
  modal_->FillWindow();
  modal_->Closing.Listen(Action<>(&QueltHostView::Close));
  Node& footer = *modal_->footer;
  FootInHead::Hint(*modal_, "players.host.hint");
  shuffle_ = CreatorUI::Button(footer, "players.host.shuffle", ButtonVariant::Secondary, "shuffle", Action<>([] {
                                 People::BalanceTeams(false);
                                 UI::QueltToasts::ShowKey("players.host.shuffled", UI::ToastKind::Success);
                               }),
                               ControlSize::Medium, "players.host.shuffle.tip")
                 .node();
  start_ = CreatorUI::Button(footer, "players.host.start", ButtonVariant::Primary, "play_arrow", Action<>([] {
                               People::StartTheSession();
                               UI::QueltToasts::ShowKey("players.host.started", UI::ToastKind::Success);
                             }),
                             ControlSize::Medium, "players.host.start.tip")
               .node();
  running_ = CreatorUI::Label(footer, "players.host.running", TextRole::BodyStrong, ColorRole::Success).node();
}

// ---- what it shows

std::string QueltHostView::Live(const RoomPlayer& player) {
  if (People::IsHost(&player)) return {};
  std::vector<std::string> lines;
  for (const auto& line : *Lines) lines.push_back(line(player));
  std::erase(lines, "");
  return Text::Join(lines, "\n");
}

// Changes only the texts that differ from what was last said, so scrolling and hands on the board
// are not disturbed. Somebody who has left gets an empty line until the next refill removes the
// card.
void QueltHostView::SayWhatTheyDo() {
  if (!IsOpen()) return;
  for (auto& [actor, person] : instance_->people_) {
    const RoomPlayer* player = Net::WhoIs(actor);
    std::string now = player ? Live(*player) : "";
    if (!person.line || now == person.said) continue;
    person.line->SetText(now);
    person.line->node().SetActive(!now.empty());
    person.said = std::move(now);
  }
}

void QueltHostView::OnLateFrame() {
  constexpr float LookEvery = 2;  // seconds
  if (!IsOpen()) return;
  if (Clock::RealTime() >= nextLook_) {
    nextLook_ = Clock::RealTime() + LookEvery;
    SayWhatTheyDo();
  }
  // Never under somebody's hand.
  if (stale_ && !dragging && !Menu::IsOpen() && !CreatorUI::InUse(*modal_->body)) Fill();
}

// Everybody stays where they were on the screen, whoever comes and goes.
void QueltHostView::Fill() {
  const auto from = [](const ScrollView& view) { return view.content()->anchoredPosition(); };
  std::map<std::string, Vector2> places;
  // The old positions are read before FillColumns clears the body and the views with it. The list
  // is emptied at the same time, so that columns which no longer exist leave no entry behind.
  for (const auto& [role, view] : std::exchange(lists_, {})) {
    if (view) places[role] = from(*view);
  }
  const std::optional<Vector2> across = columns_ ? std::optional(from(*columns_)) : std::nullopt;
  FillColumns();
  // Nothing was there before, so there is nothing to scroll back to.
  if (places.empty()) return;
  if (columns_ && across) PageRefill::ScrollBack(*columns_, *across);
  for (const auto& [role, view] : lists_) {
    // Matched by column id: a column keeps its place even if its position in the row changes, and
    // a new one starts at its beginning.
    if (const auto place = places.find(role); place != places.end()) PageRefill::ScrollBack(*view, place->second);
  }
}

void QueltHostView::FillColumns() {
  // Cleared before anything is read, so a change reported during the filling marks the board
  // again.
  stale_ = false;
  people_.clear();
  const PlayersSetup& setup = People::Setup();
  const bool started = People::SessionStarted();
  const int count = static_cast<int>(Net::EveryoneNow().size());
  modal_->title->SetText(QueltLoc::Plural("players.host.titleCount", count, {count}));
  start_->SetActive(!started);
  running_->SetActive(started);
  shuffle_->SetActive(setup.HasTeams());
  Node& body = *modal_->body;
  CreatorUI::Clear(body);
  const size_t groups = 1 + (OnlyTeams() ? setup.teams.size() : setup.roles.size());
  // One role makes two columns, and 640 is raised to 860; three make 4 * 320 = 1280; four would
  // make 1600 and are held at 1400, where the row scrolls.
  modal_->NeedsWidth(std::clamp(EachColumn * static_cast<float>(groups), LeastBoard, BoardWidth));
  if (!setup.HasRoles() && !setup.HasTeams()) {
    CreatorUI::Hint(body, "players.host.empty");
    return;
  }
  SideScroll& columns = SideScroll::Build(body, "Columns", 0, 16);
  Factory::Size(columns, -1, -1, 1, 1);
  columns_ = columns.node().Get<ScrollView>();
  Node& row = columns.content();
  row.Get<RowLayout>()->SetExpand(false, true);
  // This column comes first and has no id, so it collects everybody whose role, or team, is empty.
  AddColumn(row, {.name = QueltLoc::Get(OnlyTeams() ? "players.host.noTeam" : "players.host.notPlaced"),
                  .colour = CreatorUI::C(ColorRole::BorderStrong)});
  for (const RoleDef& role : setup.roles) AddColumn(row, {role.id, role.Name(), role.Colour(), Capacity(role)});
  if (!OnlyTeams()) return;
  for (const TeamDef& team : setup.teams) AddColumn(row, {team.id, team.Name(), team.Colour(), std::max(team.max, 0)});
}

void QueltHostView::AddColumn(Node& row, const Column& column) {
  std::vector<RoomPlayer*> people;
  for (RoomPlayer* player : Net::EveryoneNow()) {
    if (ColumnOf(player) == column.id) people.push_back(player);
  }
  Box& card =
      CreatorUI::Card(row, "Column_" + (column.id.empty() ? "none" : column.id), ColorRole::SurfaceRaised, 14, 12, 8);
  Factory::Size(card, ColumnWidth(), -1, 1, 1);
  card.node().Add<DropColumn>([&](DropColumn& made) {
    made.column = column.id;
    made.board = this;
  });
  Box& head = CreatorUI::Row(card, "Head", 8, 26);
  CreatorUI::Dot(head, column.colour, 14, false);
  ::Label& title = CreatorUI::Words(head, column.name, TextRole::BodyStrong);
  title.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  // A least width of 0 lets a long name shrink to its ellipsis instead of pushing the count out of
  // the head.
  Factory::Size(title, -1, -1, 1).SetMinWidth(0);
  const int count = static_cast<int>(people.size()), places = column.places;
  // With 4 places, 4 people are shown as usual and 5 in the warning colour. Nothing here keeps a
  // column from being overfilled. Without a limit the bare number stands there.
  CreatorUI::Words(head, places ? QueltLoc::Get("players.picker.slots", {count, places}) : std::to_string(count),
                   TextRole::Caption, places && count > places ? ColorRole::Danger : ColorRole::TextMuted);
  CreatorUI::List list = CreatorUI::Scroll(card, "People");
  Factory::Size(list.view.node(), -1, -1, 1, 1);
  // Fill needs the view under this id to restore the scrolling after the next rebuild.
  lists_[column.id] = list.view;
  for (RoomPlayer* player : people) AddPerson(list.content, *player);
  if (!people.empty()) return;
  Box& empty = CreatorUI::Card(list.content, "DropHere");
  CreatorUI::Label(empty, "players.host.dropHere", TextRole::Caption, ColorRole::TextMuted)
      .SetAlign(AlignX::Center, AlignY::Middle)
      .pointerTarget = false;
}

void QueltHostView::AddPerson(Node& list, RoomPlayer& player) {
  Box& card = CreatorUI::Card(list, "Person_" + std::to_string(player.actor), ColorRole::SurfaceSunken, 12, 10, 0);
  Box& row = CreatorUI::Row(card, "Line", 10);
  const std::string name = PlayerFace::NameBeside(player);
  PlayerFace::Add(row, player, 32);
  Box& words = CreatorUI::Column(row, "Words", 1);
  Factory::Size(words, -1, -1, 1).SetMinWidth(0);
  ::Label& title = CreatorUI::Words(words, name, TextRole::BodySmall);
  title.SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  if (Net::IsAway(&player))
    CreatorUI::Label(words, "players.host.away", TextRole::Caption, ColorRole::Warning);
  else
    AddLine(words, player);
  // Only where columns stand for roles; with teams alone, the column already tells the team.
  if (People::Setup().HasTeams() && !OnlyTeams()) {
    const TeamDef* team = People::TeamDefOf(&player);
    Box& place = CreatorUI::Row(row, "Team", 0, -1, Align::MiddleCenter);  // a finger needs more than the dot
    Factory::Size(place, -1, -1, 0);
    if (UI::QueltPhoneSize::IsPhone())
      row.node().Get<RowLayout>()->SetSpacing(6).SetPadding({0, -10, 0, 0});  // into the margin
    // An invisible image across the whole place, so that presses beside the dot also count for the
    // button.
    place.node().Add<Image>([](Image& made) { made.SetColor({0, 0, 0, 0}); });
    const float wide = UI::QueltPhoneSize::IsPhone() ? 30 : 20;  // there, letters are larger
    Image& sign = team
                      ? CreatorUI::Dot(place, team->Colour(), wide)
                      : *CreatorUI::Pill(place, QueltLoc::Get("players.host.teamless"),
                                         CreatorUI::C(ColorRole::SurfaceRaised), CreatorUI::C(ColorRole::TextSecondary))
                             .node()
                             .Get<Image>();
    if (team) AddLetter(sign, team->Name());
    auto& button = place.node().Add<Button>([&](Button& made) { made.target = sign; });
    // The number is kept rather than the player, who may have left by the time of the click;
    // NextTeam looks them up again.
    button.clicked.Listen(Action<>(this, [this, actor = player.actor] { NextTeam(actor); }));
    UI::QueltTooltipTarget::Explain(&button, "players.host.teamDot.tip");
  }
  card.node().Add<PersonCard>([&](PersonCard& made) {
    made.actor = player.actor;
    made.board = this;
    // The dragged copy goes onto the modal's canvas, outside the scrolling lists, so it can travel
    // from one column to another.
    made.layer = Ref<Box>(modal_->canvas->node().Get<Box>());
  });
  UI::QueltTooltipTarget::Explain(&card, "players.host.person.tip");
}

void QueltHostView::AddLine(Node& words, const RoomPlayer& player) {
  const std::string live = Live(player);
  ::Label& line = CreatorUI::Words(words, live, TextRole::Caption, ColorRole::TextMuted);
  line.SetTags(false);
  // An empty line is kept but switched off, so it takes no room and SayWhatTheyDo can fill it
  // later without a rebuild.
  line.node().SetActive(!live.empty());
  people_[player.actor] = {Ref<::Label>(line), live};
}

// ---- what one does with it

void QueltHostView::Move(int32_t actor, const std::string& column) {
  const RoomPlayer* player = Net::WhoIs(actor);
  // Dropping a card on its own column, or one whose person has left, sends nothing.
  if (!player || ColumnOf(player) == column) return;
  if (OnlyTeams())
    People::Assign(player, std::nullopt, column, false);
  else
    People::Assign(player, column, std::nullopt, false);
}

// Goes round through all teams and then through none: with A and B, none leads to A, A to B and B
// back to none. A team that is not in the setup counts as none.
void QueltHostView::NextTeam(int32_t actor) {
  const RoomPlayer* player = Net::WhoIs(actor);
  const auto& teams = People::Setup().teams;
  if (!player || teams.empty()) return;
  const auto now = std::ranges::find(teams, People::TeamOf(player), &TeamDef::id);
  const auto next = now == teams.end() ? teams.begin() : std::next(now);
  People::Assign(player, std::nullopt, next == teams.end() ? std::string() : next->id, false);
}

void QueltHostView::OpenMenu(int32_t actor, Vector2 at) {
  const RoomPlayer* player = Net::WhoIs(actor);
  if (!player) return;
  const std::string_view role = People::RoleOf(player), team = People::TeamOf(player);
  // The ids are copied into the action, since the setup may change while the menu is open, and the
  // person is looked up only on choosing. Without a value, that part is not assigned; an empty
  // text takes the role away.
  const auto assign = [this, actor](std::optional<std::string> newRole, std::optional<std::string> newTeam) {
    return Action<>(this, [actor, newRole, newTeam] {
      if (const RoomPlayer* who = Net::WhoIs(actor)) People::Assign(who, newRole, newTeam, false);
    });
  };
  std::vector<Menu::Item> items, teams;
  for (const RoleDef& one : People::Setup().roles) {
    if (one.id != role)
      items.push_back(Menu::Item::Literal(QueltLoc::Get("players.host.moveTo", {one.Name()}), "arrow_forward",
                                          assign(one.id, std::nullopt)));
  }
  if (!role.empty())
    items.push_back(Menu::Item::Keyed("players.host.unplace", "person_remove", assign(std::string(), std::nullopt)));
  for (const TeamDef& one : People::Setup().teams) {
    if (one.id != team) teams.push_back(Menu::Item::Literal(one.Name(), "groups", assign(std::nullopt, one.id)));
  }
  // With teams alone they become the menu itself; beside roles they go into a submenu.
  if (OnlyTeams())
    items = std::move(teams);
  else if (!teams.empty())
    items.push_back(Menu::Item::Sub("players.host.team", "groups", teams));
  // Somebody who already has the only team there is has nothing to choose from, and no empty menu
  // opens.
  if (!items.empty()) Menu::Open(at, items);
}

}  // namespace Quelt::Creator
