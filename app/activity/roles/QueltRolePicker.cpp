/*
 * Runs the window in which the person who plays here picks a team and a role, and the standing
 * notice that takes its place while nothing can be chosen. A notice reaches Ask, which queues for
 * a turn on the screen; Show then starts afresh and either builds the window or waits. Clicks
 * write role_ and team_ and call Refresh, which works out each card, chip and the button again
 * from the current setup. Confirm sends the choice and raises asked_, which blocks a second one
 * until Settle sees a change or Refused lowers it.
 */
#include "app/activity/roles/QueltRolePicker.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/OwnFigure.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/panels/QueltGridFit.h"
#include "app/network/UnsavedWork.h"
#include "app/network/VirtualWorldManager.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;
using People = QueltPlayers;

namespace {

constexpr const char* WaitingKey = "role";
constexpr float PickerWidth = 1100, Inside = 1044, Gap = 16, Margin = 16, Figure = 200, Plain = 272, Lower = 60;

// Roles marked as host are left out for people who may not host. The pointers lead into the
// setup's own list, so they hold only until the setup changes; the callers here use them up at
// once.
std::vector<const RoleDef*> Offered() {
  std::vector<const RoleDef*> roles;
  for (const RoleDef& role : People::Setup().roles) {
    if (!role.host || People::MayHost()) roles.push_back(&role);
  }
  return roles;
}

// The grid has at most three columns, so a fourth role starts a second row. Figures are then 200 -
// 60 = 140 high, and BuildRoles takes the same 60 off each cell, from 272 to 212.
float FigureHeight() { return Offered().size() > 3 ? Figure - Lower : Figure; }  // there are several rows

// One's own role stays open even when its places are all taken, as staying takes no new place.
// Otherwise any count but 0 is open, a negative one too.
bool IsOpenRole(const std::string& role, std::string_view team) {
  return role == People::RoleOf() || People::FreeFor(role, team, Net::Me()) != 0;
}

// Having no team is fine for those of whom OnlyLeads is true, so neither Settle nor IsMissing
// waits for one.
bool NeedsTeam() { return People::TeamOf().empty() && !RoleDesk::OnlyLeads(Net::Me(), People::RoleOf()); }

// Somebody else may have given it meanwhile.
bool IsMissing(const PickNotice& notice) {
  // Only what the notice asks for counts: one that wants just a team isn't kept alive by a missing
  // role.
  return (notice.roles && !People::RoleDefOf()) || (notice.teams && NeedsTeam());
}

// Who keeps their role may be one too many of it there.
bool IsOpenTeam(const std::string& team, bool keepsRole) {
  const std::string_view role = keepsRole ? People::RoleOf() : std::string_view();
  // One's own team is open as it is. Another needs room for one more and, if the role is kept, a
  // free place of that role in that team. With no role yet, or one chosen in the same window, the
  // team's room alone decides.
  return team == People::TeamOf() ||
         (People::TeamHasRoom(team, Net::Me()) && (role.empty() || People::FreeFor(role, team, Net::Me()) != 0));
}

bool AnyOpenTeam(bool keepsRole) {
  return std::ranges::any_of(People::Setup().teams, [&](auto& one) { return IsOpenTeam(one.id, keepsRole); });
}

}  // namespace

void QueltRolePicker::Boot() {
  // The handlers get the picker through Ensure, so it is made when first needed and not at the
  // start.
  Net::OnNotice(RoleDesk::SayPick, [](RoomPlayer*, const PickNotice& notice) { Open(notice); }, &Net::Anybody);
  Net::OnNotice(RoleDesk::SayWait, [](RoomPlayer*, const std::string&) { Ensure().Wait(true); }, &Net::IsDecider);
  Net::OnNotice(
      RoleDesk::SayRefused, [](RoomPlayer*, const std::string& reason) { Ensure().Refused(reason); }, &Net::IsDecider);
  People::Busy->Add(&QueltRolePicker::IsOpen);
}

QueltRolePicker& QueltRolePicker::Ensure() {
  if (!instance_) Scenes::Kept().Add("QueltRolePicker").Add<QueltRolePicker>();
  // OnCreate is what sets instance_, so it has to have run by the time Add returns.
  return *instance_;
}

void QueltRolePicker::OnCreate() {
  instance_ = this;
  const auto refresh = [this] {
    if (IsOpen()) Refresh();
  };
  Net::PlayerChanged->Listen(
      Action<RoomPlayer*, const RoomTable&>(this, [this, refresh](RoomPlayer* who, const RoomTable&) {
        // A change without a person may concern anybody, so it settles as well. Settle goes first
        // because it may close the window, and refresh then has nothing to do.
        if (!who || who == Net::Me()) Settle();
        refresh();
      }));
  Net::PlayerLeft->Listen(Action<RoomPlayer&>(this, [refresh](RoomPlayer&) { refresh(); }));
  Net::InRoomChanged->Listen(Action<bool>(this, [](bool in) {
    if (!in) QueltRolePicker::Close();
  }));
  People::SetupChanged->Listen(Action<>(this, [this] {
    // Cards and chips may stand for roles or teams that are gone, so the window is built again and
    // not just refreshed. Settle then judges by the new setup whether it is still needed.
    if (IsOpen()) Build();
    Settle();
  }));
}

bool QueltRolePicker::IsOpen() { return instance_ && instance_->modal_ && instance_->modal_->IsShown(); }
bool QueltRolePicker::IsWaiting() { return instance_ && instance_->waiting_; }
void QueltRolePicker::Open(const PickNotice& notice) { Ensure().Ask(notice); }

void QueltRolePicker::Close() {
  if (!instance_) return;
  // Without this, a question that is still queued would open after the picker was closed.
  ScreenTurns::Drop(ScreenTurns::Roles);
  instance_->Wait(false);
  if (instance_->modal_) instance_->modal_->Show(false);
}

void QueltRolePicker::Ask(const PickNotice& notice) {
  ScreenTurns::Drop(ScreenTurns::Roles);
  // The notice is copied into both functions, as they run after this call has ended. The last one
  // tells whether the question still matters: a wish to change does, but a first choice only while
  // the role or team is missing.
  ScreenTurns::Ask({ScreenTurns::Roles, {this, [this, notice] { Show(notice); }}, &IsOpen, [notice] {
                      return notice.change || IsMissing(notice);
                    }});
}

void QueltRolePicker::Show(const PickNotice& notice) {
  wanted_ = notice;
  // 0 stands for no time limit, and OnFrame skips the countdown then.
  deadline_ = notice.timeout > 0 ? Clock::RealTime() + notice.timeout : 0;
  // To change, one starts from the role one has, so that a new team alone can be confirmed. For a
  // first choice nothing is marked.
  role_ = notice.change ? std::string(People::RoleOf()) : "";
  team_.clear();
  asked_ = false;
  // Who only wanted to change has a role already and waits for nothing, so no notice is raised for
  // them.
  if (!AnythingToChoose()) return Wait(!notice.change);
  Wait(false);
  Build();
  modal_->Show(true);
}

// ---- waiting

void QueltRolePicker::Wait(bool on) {
  // waiting_ follows the notice, and IsWaiting and Settle rely on it. Lowering is skipped when
  // none was raised.
  if (on)
    UI::PlayNotice::Raise(WaitingKey, 0xE88B, [] {
      return UI::QueltStandingNotice::Words{QueltLoc::Get("players.waiting", {People::HostWord()}), ""};
    });
  else if (waiting_)
    UI::QueltStandingNotice::Lower(WaitingKey);
  waiting_ = on;
}

// ---- the window

void QueltRolePicker::Build() {
  // The window is made once and refilled each time, so its Closing listener is added only once.
  // That listener reads wanted_ when it runs and thus follows the latest notice: only a change can
  // be given up.
  if (!modal_) {
    modal_ = CreatorUI::MakeModal("QueltRolePicker", "players.picker.title", PickerWidth, 0, false);
    PlayPaper::Under(*modal_);
    modal_->InPlay();
    modal_->Closing.Listen(Action<>(this, [this] {
      if (wanted_.change) Close();
    }));
  }
  modal_->close->node().SetActive(wanted_.change);
  Node &body = *modal_->body, &footer = *modal_->footer;
  CreatorUI::Clear(body);
  CreatorUI::Clear(footer);
  // Their nodes have just been cleared away with the body; BuildTeams and BuildRoles fill both
  // lists again.
  cards_.clear();
  chips_.clear();
  modal_->title->SetText(QueltLoc::Get(wanted_.roles ? "players.picker.title" : "players.picker.teamTitle"));
  // Teams come first because BuildRoles looks at chips_ to decide whether the roles need a heading
  // of their own.
  if (wanted_.teams && People::Setup().HasTeams()) BuildTeams(body);
  if (wanted_.roles) BuildRoles(body);

  // Who came into the wrong room needn't choose first.
  if (!wanted_.change)
    CreatorUI::Button(footer, "common.home", ButtonVariant::Secondary, "home", {this, [this] { Run(GoHome()); }},
                      ControlSize::Large, "scene.home.tip")
        .node()
        .name = "Home";
  countdown_ = CreatorUI::Words(footer, "", TextRole::BodyStrong, ColorRole::TextPrimary);
  Factory::Size(countdown_->node(), -1, 24, 1);
  if (wanted_.change)
    CreatorUI::Button(footer, "common.close", ButtonVariant::Secondary, "", Action<>(&QueltRolePicker::Close));
  confirm_ = CreatorUI::Button(footer, "players.picker.choose", ButtonVariant::Primary, "",
                               {this, &QueltRolePicker::Confirm}, ControlSize::Large);
  confirm_->node().name = "Confirm";
  // Where only a team is wanted, the click on a chip confirms by itself, so there is no button.
  confirm_->node().SetActive(wanted_.roles);
  // Chips, places and the countdown are built without words, and Refresh fills in the first two.
  // It also needs confirm_, so it has to come last.
  Refresh();
}

Routine QueltRolePicker::GoHome() {  // its maker may have just ended editing
  if (co_await UnsavedWork::MayGo()) VirtualWorldManager::LeaveRoomAndLoadHomeScene();
}

void QueltRolePicker::BuildTeams(Node& body) {
  // Without roles, one click on a team is the whole answer, so the chips are larger and share the
  // full width.
  const bool alone = !wanted_.roles;
  CreatorUI::Overline(body, "players.picker.team");
  Box& row = CreatorUI::Row(body, "Teams", 10, alone ? 64 : 44);
  for (const TeamDef& team : People::Setup().teams) {
    // The id is copied, as the setup may be replaced while the button is still there.
    QueltButton& chip = CreatorUI::Button(row, "", ButtonVariant::Secondary, "",
                                          {this,
                                           [this, id = team.id] {
                                             team_ = id;
                                             Refresh();
                                             if (!wanted_.roles) Confirm();
                                           }},
                                          alone ? ControlSize::Large : ControlSize::Medium);
    chip.node().name = "Team_" + team.id;
    if (alone) Factory::FillWidth(chip);
    CreatorUI::Dot(chip, team.Colour(), 14).node().SetIndex(0);
    chips_.push_back({team.id, Ref<QueltButton>(chip)});
  }
}

void QueltRolePicker::BuildRoles(Node& body) {
  if (!chips_.empty()) CreatorUI::Overline(body, "players.picker.role");
  const std::vector<const RoleDef*> roles = Offered();
  const bool described = std::ranges::any_of(roles, [](const RoleDef* role) { return !role->desc.IsEmpty(); });
  // At least 1, so that an empty list doesn't divide by zero below.
  const auto columns = static_cast<float>(std::clamp<size_t>(roles.size(), 1, 3));
  const float less = Figure - FigureHeight();
  // Three roles share the width as (1044 - 2 * 16) / 3, about 337 each; two get 514 each, and one
  // gets all 1044.
  const Vector2 cell{(Inside - Gap * (columns - 1)) / columns, Plain - less};
  Box& grid = CreatorUI::Grid(body, "Roles", cell, Gap);
  auto& fit = *grid.node().Get<QueltGridFit>();
  fit.least = cell.x;  // on phones, the window is wider
  fit.rows = QueltGridFit::Rows::Full;
  for (const RoleDef* role : roles) RoleCard(grid, *role, described);
  if (!described) return;
  // All are as high as the longest description needs.
  constexpr float Apart = 10, Most = 60;
  float longest = 0;
  const std::vector<Node*> cards(grid.node().children().begin(), grid.node().children().end());
  for (const Node* card : cards) {
    // When described is true, RoleCard adds this label to each card, even for an empty
    // description, so the child is there. It is measured at the cell's width less both margins,
    // and what needs more than 60 is cut with an ellipsis.
    const auto& about = *card->Child("About")->Get<::Label>();
    longest = std::max(longest, std::min(std::ceil(about.Preferred(cell.x - 2 * Margin).y), Most));
  }
  for (const Node* card : cards) Factory::Size(*card->Child("About"), -1, longest);
  // The cell grows by the description and the gap before it: for one 34 high in a single row, from
  // 272 to 272 + 34 + 10 = 316.
  grid.node().Get<GridLayout>()->SetCell(cell + Vector2{0, longest + Apart});
}

// Refresh looks up the Group, the Button and the OwnFigure of each card without checking, so all
// three have to be added here.
void QueltRolePicker::RoleCard(Node& grid, const RoleDef& role, bool described) {
  Box& card = CreatorUI::Card(grid, "Role_" + role.id, ColorRole::SurfaceSunken, 16, Margin, 10);
  card.node().Add<Group>();
  Node& stage = *OwnFigure::InRoom(card, FigureHeight()).node().parent();
  if (wanted_.change && role.id == People::RoleOf()) {
    Box& yours = CreatorUI::Pill(stage, QueltLoc::Get("players.picker.yours"),
                                 UI::QueltPaper::At(stage, ColorRole::SurfaceSunken),
                                 UI::QueltPaper::At(stage, ColorRole::Accent));
    // Taken out of the layout, the pill lies on the upper left corner of the figure and doesn't
    // push it aside.
    CreatorUI::Loose(yours);
    yours.SetAnchors({0, 1}).SetPivot({0, 1}).SetAnchoredPosition({10, -10}).SetSizeDelta({96, 26});
  }
  Box& line = CreatorUI::Row(card, "Line", 8, 26);
  CreatorUI::Dot(line, role.Colour(), 14);
  ::Label& name = CreatorUI::Words(line, role.Name(), TextRole::Subheading);
  constexpr float Smallest = 0.85f;  // long names are rather smaller than cut
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis).SetAutoSize(Smallest * name.format().size, name.format().size);
  // With no least width, a long name gives way, and the number of places beside it keeps its room.
  Factory::Size(name, -1, -1, 1).SetMinWidth(0);
  ::Label& places = CreatorUI::Words(line, "", TextRole::BodyStrong, ColorRole::TextSecondary);
  places.node().name = "Slots";
  places.SetAlign(AlignX::Right, AlignY::Middle);
  places.SetWrap(false);
  if (described) {
    ::Label& about = CreatorUI::Words(card, role.desc.Get(), TextRole::BodySmall, ColorRole::TextSecondary);
    about.SetOverflow(Overflow::Ellipsis).SetWrap(true).SetAlign(AlignX::Left, AlignY::Top);
    about.node().name = "About";
  }
  auto& button = card.node().Add<Button>();
  button.clicked.Listen(Action<>(this, [this, id = role.id] {
    role_ = id;
    Refresh();
  }));
  UI::QueltTooltipTarget::Explain(&button, "players.picker.card.tip");
  cards_.push_back({role.id, card.node(), Ref<::Label>(places)});
}

bool QueltRolePicker::AnythingToChoose() const {
  // A team marked in the window goes before the one they are in, as the places of a role can
  // differ by team.
  const std::string_view team = team_.empty() ? People::TeamOf() : std::string_view(team_);
  return (wanted_.roles && std::ranges::any_of(Offered(), [&](auto* role) { return IsOpenRole(role->id, team); })) ||
         (wanted_.teams && AnyOpenTeam(!wanted_.roles));
}

void QueltRolePicker::Refresh() {
  // The last place may have gone meanwhile. Where all teams are full, nobody has to choose one.
  if (!team_.empty() && !IsOpenTeam(team_, !wanted_.roles)) team_.clear();
  // This holds until the next notice: the team is no longer asked for, and a role alone can be
  // confirmed.
  if (!AnyOpenTeam(!wanted_.roles)) wanted_.teams = false;
  // Nothing is left to pick, so the window gives way to the waiting notice, which Settle lowers
  // once everything has come.
  if (!AnythingToChoose()) {
    modal_->Show(false);
    return Wait(!wanted_.change);
  }
  const PlayersSetup& setup = People::Setup();
  const std::string team = team_.empty() ? std::string(People::TeamOf()) : team_;
  const SceneMaker* maker = SceneMaker::Instance.Get();
  const std::string scene = maker && maker->myTP ? maker->myTP->Titre.value_or("") : "";
  modal_->Kicker(setup.Team(team) ? QueltLoc::Get("players.picker.kickerTeam", {scene, People::TeamName(team)})
                                  : scene);
  for (const Chip& chip : chips_) {
    const TeamDef* def = setup.Team(chip.team);
    if (!def || !chip.button) continue;
    const int members = static_cast<int>(People::InTeam(chip.team).size());
    chip.button->label->SetText(
        def->max > 0 ? QueltLoc::Get("players.picker.teamCount", {def->Name(), members, def->max}) : def->Name());
    chip.button->SetInteractable(IsOpenTeam(chip.team, !wanted_.roles));
    chip.button->SetSelected(chip.team == team);
  }
  for (const Card& card : cards_) {
    if (!card.node) continue;
    const int free = People::FreeFor(card.role, team, Net::Me());
    const bool open = IsOpenRole(card.role, team);
    const int members = static_cast<int>(People::InRole(card.role).size());
    // A negative number of places means no limit: then the card says how many have the role.
    // Otherwise it says how many places are left, or that it is full.
    card.places->SetText(People::PlacesOf(card.role, team) < 0
                             ? QueltLoc::Plural("players.picker.slotsOpen", members, {members})
                         : open ? QueltLoc::Plural("players.picker.left", free, {free})
                                : QueltLoc::Get("players.picker.full"));
    CreatorUI::Tone(*card.places, open ? ColorRole::TextSecondary : ColorRole::Danger);
    card.node->Get<Group>()->SetAlpha(open ? 1 : 0.45f);
    card.node->Get<Button>()->SetInteractable(open);
    // The role filled up while it was marked. Unmarking it turns the button off, so it can't be
    // sent any more.
    if (!open && role_ == card.role) role_.clear();
    auto& figure = *card.node->Below<OwnFigure>();
    // The figures wear the colours of the team that is marked, so a click on a chip has to pass
    // through here too.
    figure.Wear(setup.Role(card.role), setup.Team(team));
    if (role_ == card.role)
      figure.Move("anim:wave");
    else
      figure.Rest();
    ShowChosen(*card.node, role_ == card.role);
  }
  RefreshConfirm();
}

void QueltRolePicker::RefreshConfirm() {
  const RoleDef* role = People::Setup().Role(role_);
  // With the same role and another team marked, current is false: the button stays on and the
  // choice is sent. Without another team there is nothing to change, and the button is off.
  const bool sameRole = wanted_.change && role_ == People::RoleOf(),
             current = sameRole && (team_.empty() || team_ == People::TeamOf());  // the team alone can change, too
  // A role marked as host can be taken without a team.
  const bool needsTeam =
      wanted_.teams && People::Setup().HasTeams() && team_.empty() && People::TeamOf().empty() && !(role && role->host);
  confirm_->SetInteractable(role && !needsTeam && !asked_ && !current);
  const char* words = current                       ? "players.picker.current"
                      : wanted_.change && !sameRole ? "players.picker.become"
                                                    : "players.picker.be";
  confirm_->label->SetText(role ? QueltLoc::Get(words, {role->Name()}) : QueltLoc::Get("players.picker.choose"));
  confirm_->Restyle();
}

void QueltRolePicker::Confirm() {
  if (asked_ || (wanted_.roles && !People::Setup().Role(role_))) return;
  // Raised before Take, so that an answer arriving within that call would find it and could lower
  // it again. For the same reason IsOpen is asked once more afterwards.
  asked_ = true;
  People::Take(wanted_.roles ? std::optional(role_) : std::nullopt,
               team_.empty() ? std::nullopt : std::optional(team_));
  if (IsOpen()) Refresh();
}

void QueltRolePicker::OnFrame() {
  if (!IsOpen() || !countdown_) return;
  // Nobody chooses behind the loading cover.
  if (deadline_ > 0 && *UI::QueltLoadingCover::IsShowing) deadline_ = Clock::RealTime() + wanted_.timeout;
  // Rounded up, so 0.2 seconds still read as 1, and 0 means that the time is really up. With 20.4
  // left this gives 21, and no number is shown yet.
  const int left = deadline_ > 0 ? static_cast<int>(std::ceil(deadline_ - Clock::RealTime())) : 0;
  constexpr int Last = 20;  // seconds: before, a clock would only hurry those who still read
  countdown_->SetText(asked_                     ? QueltLoc::Get("players.picker.asking")
                      : left > 0 && left <= Last ? QueltLoc::Get("players.picker.countdown", {left})
                                                 : std::string());
  if (deadline_ <= 0 || left > 0) return;
  // Makes the rest run only once. Settle also reads it: a timeout with no deadline left means that
  // the time has run out.
  deadline_ = 0;
  if (asked_) return;
  // A role that is marked when the time ends counts as the choice; only without one is it chosen
  // for them.
  if (People::Setup().Role(role_)) return Confirm();
  asked_ = true;
  People::ChooseForMe();
}

// Roles that people can't choose themselves come from the host, or with the start of the session.
void QueltRolePicker::Settle() {
  if (!IsOpen() && !IsWaiting()) return;
  const PlayersSetup& setup = People::Setup();
  const bool needsRole = setup.HasRoles() && !People::RoleDefOf(), needsTeam = setup.HasTeams() && NeedsTeam();
  if (!needsRole && !needsTeam) {
    Wait(false);
    // A change that hasn't been sent stays open, since its owner lacked nothing to begin with. A
    // first choice closes, and so does a change that was answered.
    if (IsOpen() && !(wanted_.change && !asked_)) modal_->Show(false);
  } else if (IsOpen() && !(needsRole && wanted_.roles) && !(needsTeam && wanted_.teams) && !wanted_.change) {
    modal_->Show(false);
    Wait(true);
  } else if (IsOpen() && asked_ && needsRole != needsTeam) {
    asked_ = false;  // one of the two has come: the other can be chosen now
    Refresh();
    if (IsOpen() && wanted_.timeout > 0 && deadline_ <= 0) People::ChooseForMe();  // their time was up before
  }
}

void QueltRolePicker::Refused(const std::string& reason) {
  // Lowered before Refresh, so that the button can be used again for another choice.
  asked_ = false;
  if (IsOpen()) Refresh();
  // A refusal without a reason is told as a full role.
  UI::PlayNotice::ShowKey("players.refused." + (reason.empty() ? "full" : reason), UI::ToastKind::Warning);
}

}  // namespace Quelt::Creator
