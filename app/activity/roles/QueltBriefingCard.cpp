/*
 * Decides when a role's briefing is due, waits for its turn on the screen and fills one reusable
 * card with it. Notices and role changes reach Show, which filters out what is known and asks
 * ScreenTurns; when the turn comes, Brief opens either the role's sheet or the card through Open.
 * Two sets of role ids keep a briefing from coming back by itself, one for the room and one that
 * outlasts it for hosts.
 */
#include "app/activity/roles/QueltBriefingCard.h"

#include <set>

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/RoleDesk.h"
#include "app/activity/roles/OwnFigure.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/panels/PlayPaper.h"
#include "base/PerRoom.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;
using People = QueltPlayers;

namespace {
PerRoom<std::set<std::string, std::less<>>> shown;  // by their roles
// Roles of hosts. Whoever leads the next session in the same room knows how.
PerRun<std::set<std::string, std::less<>>> readByHost;
}  // namespace

void QueltBriefingCard::Boot() {
  Net::OnNotice(
      RoleDesk::SayBriefing, [](RoomPlayer*, const std::string& role) { Show(role, true); },
      [](const RoomPlayer* by) { return People::ByScript(by, {"players_show_briefing"}); });
  // No player is taken to mean oneself; the changes of others bring no card here.
  People::RoleChanged->Listen(Action<RoomPlayer*, const std::string&>([](RoomPlayer* who, const std::string& role) {
    if (!who || who == Net::Me()) Show(role, false);
  }));
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    if (in) return;
    if (!Net::Online()) readByHost->clear();  // else only a new session begins
    ScreenTurns::Drop(ScreenTurns::Briefing);
    if (IsOpen()) instance_->modal_->Show(false);
  }));
}

QueltBriefingCard& QueltBriefingCard::Ensure() {
  if (!instance_) instance_ = &Scenes::Kept().Add("QueltBriefing").Add<QueltBriefingCard>();
  return *instance_;
}

bool QueltBriefingCard::IsOpen() { return instance_ && instance_->modal_ && instance_->modal_->IsShown(); }

// Asking again skips the checks for a briefing worth showing and for one already known, but an
// unknown role still shows nothing.
void QueltBriefingCard::Show(std::string_view id, bool again) {
  const RoleDef* role = People::Setup().Role(id);
  const bool isKnown = shown->contains(id) || readByHost->contains(id);
  if (!role || (!again && (!role->does.briefing.Shows() || isKnown))) return;
  // Noted when the turn is asked for, not when the card opens, so a second change to the same role
  // does not queue it again.
  shown->emplace(id);
  QueltBriefingCard& card = Ensure();
  ScreenTurns::Drop(ScreenTurns::Briefing);  // only the newest role counts
  // Whoever has walked on meanwhile reads the card that they have opened first.
  ScreenTurns::Ask({.kind = ScreenTurns::Briefing,
                    .open = {&card, [&card, id = std::string(id)] { card.Brief(id); }},
                    .isOpen = &IsOpen,
                    .letsRead = true});
}

// Goes past the turns and leaves both sets alone, so a preview does not use up the real briefing.
void QueltBriefingCard::ShowPreview(const RoleDef& role) { Ensure().Open(role); }

void QueltBriefingCard::Brief(const std::string& id) {
  // Looked up anew by id, since the setup may have changed while the card waited for its turn.
  const RoleDef* role = People::Setup().Role(id);
  if (!role) return;
  if (role->host) readByHost->emplace(id);
  const RoleBriefing& briefing = role->does.briefing;
  // When no opener is set or the sheet cannot be opened, the card takes its place.
  if (briefing.kind == RoleBriefing::Sheet && *OpenSheet && (*OpenSheet)(briefing.sheet)) return;
  Open(*role);
}

void QueltBriefingCard::Open(const RoleDef& role) {
  // Built once and only hidden on closing, so its content has to be cleared each time.
  if (!modal_) {
    modal_ = CreatorUI::MakeModal("QueltBriefingCard", "", 560);
    PlayPaper::Under(*modal_);
    modal_->InPlay();
    modal_->Closing.Listen(Action<>(this, [this] { modal_->Show(false); }));
  }
  Node &body = *modal_->body, &footer = *modal_->footer;
  CreatorUI::Clear(body);
  CreatorUI::Clear(footer);
  const RoleBriefing& briefing = role.does.briefing;
  const std::string team = People::TeamName(People::TeamOf());
  // The role's name is the title then, and isn't said twice.
  const bool untitled = briefing.title.IsEmpty() || briefing.title.Get() == role.Name();
  modal_->Kicker(untitled       ? QueltLoc::Get("players.picker.yours") + (team.empty() ? "" : " · " + team)
                 : team.empty() ? QueltLoc::Get("players.briefing.kicker", {role.Name()})
                                : QueltLoc::Get("players.briefing.kickerTeam", {role.Name(), team}));
  CreatorUI::Tone(*modal_->kicker, ColorRole::Warning);
  modal_->title->SetText(untitled ? role.Name() : briefing.title.Get());
  OwnFigure& me = OwnFigure::InRoom(body, 220);
  me.Wear(&role, People::Setup().Team(People::TeamOf()));
  me.Move("anim:wave");
  const std::string text = briefing.text.IsEmpty() ? role.desc.Get() : briefing.text.Get();
  if (!text.empty()) CreatorUI::Words(body, text, TextRole::Body, ColorRole::TextSecondary);
  std::vector<std::string> lines;
  for (const auto& line : *Lines) lines.push_back(line(role));
  // Features with nothing to say return an empty line; if no others remain, there is no box at
  // all.
  std::erase(lines, "");
  if (!lines.empty()) {
    Box& card = CreatorUI::Column(body, "Starting", 6);
    for (const std::string& line : lines) CreatorUI::Words(card, line, TextRole::BodySmall);
  }
  Factory::FillWidth(CreatorUI::Button(footer, "players.briefing.start", ButtonVariant::Primary, "",
                                       {this, [this] { modal_->Show(false); }}, ControlSize::Large));
  modal_->Show(true);
}

}  // namespace Quelt::Creator
