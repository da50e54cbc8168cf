/*
 * Fills the host's detail page for one player and carries out the help offered there: showing the
 * way, ticking off a task, hints, messages, points, a new start and going to them. Build draws the
 * page and ends with Refresh, which brings the task, the time and the buttons up to date without
 * drawing anew. The page holds the player's number and not a pointer, and the actions look the
 * player up again when pressed. What concerns a task also asks for the current one at that moment,
 * since the player may have gone on.
 */
#include "app/activity/results/HostHelp.h"

#include "app/activity/guides/GuideTargets.h"
#include "app/activity/objectives/ObjectiveBlocks.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/HostPeople.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/results/ScoreHost.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/ScoreSetupPanel.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/moving/GoBeside.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerFace.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;
using UI::QueltToasts, UI::ToastKind;

namespace {

constexpr int LongestMessage = 200, LongestReason = 80, LongestHint = 160;

// The one that they are at now, whatever was there when the panel was drawn.
const TaskDef* TaskOf(const RoomPlayer& player) {
  // No list, no task id or an id that the list doesn't have all give null, which callers take as
  // having no task now.
  const HostWork work = HostWork::Of(player);
  const QueltObjectives* list = QueltObjectives::Find(work.list);
  return list && !work.id.empty() ? list->block().Find(work.id) : nullptr;
}

// The place of a task: what its makers say, else where its condition leads. Empty if that isn't in the space.
std::string WayTo(const TaskDef& task) {
  const std::string target = task.LeadsTo();
  return GuideTargets::Resolve(target) ? target : std::string();
}

void LogHelp(const RoomPlayer& player, const char* how, Json data) {
  // The entry is filed under the account of the player who was helped, not of the host who helped.
  QueltSessions::Record(
      {.sys = "score", .type = "helped", .ref = how, .data = std::move(data), .user = Net::AccountOf(&player)});
}

TextField& Field(Node& parent, const char* name, std::string_view placeholderKey, int longest) {
  TextField& field = CreatorUI::Field(parent, placeholderKey, "", {});
  field.node().name = name;
  field.limit = longest;
  return field;
}

void HearMessage(RoomPlayer* by, const std::string& words) {
  constexpr float Seconds = 9;
  // Without a known sender the general word for the host stands in for the name.
  QueltToasts::ShowIcon(
      QueltLoc::Get("score.host.messageFrom", {by ? Net::NameOf(by) : QueltPlayers::HostWord(), words}), "forum",
      ToastKind::Info, Seconds);
}

}  // namespace

void HostHelp::Boot() {
  // Send uses the same Message name, so both ends have to change together.
  Net::OnNotice(Message, &HearMessage, &QueltPlayers::IsHostOrMaster);
  Net::KeepUntilHeard(Message);
}

// Looked up at each call, because a kept pointer could outlive the player. The result can be null,
// and the button handlers return early then.
RoomPlayer* HostHelp::Player() const { return Net::WhoIs(person_); }

void HostHelp::Build(RoomPlayer& player) {
  // Fields in which the host has begun to write keep their text, as long as the page is about the same person.
  const bool same = std::exchange(person_, player.person) == player.person;
  const auto written = [same](const Ref<TextField>& field) { return same && field ? field->text() : ""; };
  // Read before the page is cleared below, since the fields that hold these texts go with it.
  const std::string message = written(message_), amount = written(amount_), why = written(why_), clue = written(hint_);
  // Tells the host's own hint from one that was only offered. If the field still holds the offered
  // "Look left", it may be replaced by the hint of the current task; if it holds "Try the red
  // door", that stays.
  const bool ownClue = !clue.empty() && clue != offered_;
  // BuildPoints reads the chosen score out of the old list. For another person the list is emptied
  // first, so the choice made for the last one isn't carried over.
  if (!same) scores_.clear();
  Node& body = studio_.details();
  CreatorUI::Clear(body);
  CreatorUI::Clear(studio_.detailsFoot());
  const std::string name = PlayerFace::NameBeside(player);
  studio_.Choose("person", name);
  std::vector<std::string> who;
  if (const RoleDef* role = QueltPlayers::RoleDefOf(&player)) who.push_back(role->Name());
  if (const TeamDef* team = QueltPlayers::TeamDefOf(&player)) who.push_back(team->Name());
  if (!who.empty())
    CreatorUI::Words(body, Text::Join(who, ", "), TextRole::BodySmall, ColorRole::TextSecondary).SetTags(false);

  Box& card = CreatorUI::Column(body, "Task", 4);
  Box& head = CreatorUI::Row(card, "Head", 8, 24);
  // Left empty here, as is the time beside it; Refresh fills both at the end of Build.
  task_ = CreatorUI::Words(head, "", TextRole::BodyStrong);
  task_->SetTags(false).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::FillWidth(*task_);
  since_ = CreatorUI::Words(head, "", TextRole::BodyStrong, ColorRole::Warning);
  since_->SetWrap(false);

  Box& task = CreatorUI::Column(body, "TaskHelp", 8);  // side by side, French words would be cut
  const auto button = [&](const char* name, const std::string& key, const char* icon, ButtonVariant look,
                          void (HostHelp::*press)()) -> QueltButton& {
    QueltButton& made = CreatorUI::Button(task, key, look, icon, {this, press}, ControlSize::Small, key + ".tip");
    made.node().name = name;
    Factory::FillWidth(made);
    return made;
  };
  guide_ = button("Guide", "score.host.help.guide", "navigation_fill", ButtonVariant::Primary, &HostHelp::ShowTheWay);
  complete_ = button("Complete", "score.host.help.complete", "check", ButtonVariant::Secondary, &HostHelp::TickOff);
  FieldName(body, "score.host.help.hint");
  Box& hint = CreatorUI::Row(body, "HintRow", 8, 40);
  hint_ = Field(hint, "HintField", "score.host.help.hint.placeholder", LongestHint);
  const TaskDef* now = TaskOf(player);
  // Remembered even when the host's own hint stays in the field, so that Refresh can compare the
  // two.
  offered_ = now ? now->hint.text.Get() : "";
  hint_->SetText(ownClue ? clue : offered_);
  hint_->submitted.Listen(Action<const std::string&>(this, [this](const std::string&) { SendHint(); }));
  CreatorUI::IconButton(hint, "SendHint", "send", "score.host.help.hint.send", {this, &HostHelp::SendHint});

  FieldName(body, "score.host.help.message");
  Box& row = CreatorUI::Row(body, "MessageRow", 8, 40);
  message_ = Field(row, "MessageField", "score.host.help.message.placeholder", LongestMessage);
  message_->SetQuietly(message);
  message_->submitted.Listen(Action<const std::string&>(this, [this](const std::string&) { Send(); }));
  CreatorUI::IconButton(row, "SendMessage", "send", "score.host.help.message.send", {this, &HostHelp::Send});
  // Makes the amount and reason fields only if there is a score to give, hence the checks on the
  // two lines after it.
  BuildPoints(body);
  if (amount_ && !amount.empty()) amount_->SetQuietly(amount);  // else it offers one
  if (why_) why_->SetQuietly(why);
  // Phones are low: below the fields, these would leave them hardly any room.
  Node& foot = UI::QueltPhoneSize::IsPhone() ? body : studio_.detailsFoot().node();
  const auto below = [&](const char* name, const std::string& key, const char* icon, const Action<>& press) {
    QueltButton& made =
        CreatorUI::Button(foot, key, ButtonVariant::Secondary, icon, press, ControlSize::Small, key + ".tip");
    made.node().name = name;
    Factory::FillWidth(made);
  };
  below("GoTo", "score.host.help.goTo", "near_me", {this, &HostHelp::GoTo});
  below("BeginAgain", "score.host.help.again", "replay", {this, [this] { BeginAgain().Forget(); }});
  // Has to come last: it writes to labels and buttons that must exist by then.
  Refresh();
}

void HostHelp::BuildPoints(Node& body) {
  // The choice is remembered by id, because the list can differ this time: once the player joins a
  // team, its scores are added and place 1 may be another score. It has to be read before the list
  // is cleared.
  const std::string chosen = scores_.empty() ? "" : scores_[static_cast<size_t>(score_)];
  scores_.clear();
  std::vector<std::string> names;
  const bool inTeam = !QueltPlayers::TeamOf(Player()).empty();
  for (const ScoreDef& score : QueltScore::Setup().scores) {
    // Points here go to one player, so scores of the room are left out, and those of a team are
    // offered only to somebody who has one.
    if (score.scope == ScoreDef::Room || (score.scope == ScoreDef::Team && !inTeam)) continue;
    scores_.push_back(score.id);
    names.push_back(score.Name());
  }
  // scores_, names and score_ belong together: the dropdown reports a place in names, and Give
  // uses that place in scores_. An entry skipped in one list must be skipped in the other.
  score_ = CreatorLists::PlaceIn(scores_, chosen);
  if (scores_.empty()) return;
  FieldName(body, "score.host.help.points");
  Box& row = CreatorUI::Row(body, "Points", 8, 40);
  amount_ = CreatorUI::Field(row, "", "5", {}, 70, true);
  amount_->node().name = "Amount";
  CreatorUI::Dropdown(row, names, score_, {this, [this](int at) { score_ = at; }});
  why_ = Field(body, "Why", "score.host.help.why", LongestReason);
  Box& give = CreatorUI::Row(body, "Give", 8, 40);
  const auto button = [&](const char* name, const char* key, const char* icon, float sign) {
    // Both buttons share one handler and differ in the sign they capture, 1 or -1.
    QueltButton& made = CreatorUI::Button(give, key, ButtonVariant::Secondary, icon,
                                          {this, [this, sign] { Give(sign); }}, ControlSize::Small);
    made.node().name = name;
    Factory::FillWidth(made);
    Factory::Size(made, 10);  // both are equally wide
  };
  button("GivePoints", "score.host.help.give", "add", 1);
  button("RemovePoints", "score.host.help.remove", "remove", -1);
}

void HostHelp::Refresh() {
  const RoomPlayer* player = Player();
  // Nothing to do if the player has left or the page hasn't been built yet.
  if (!player || !task_) return;
  const HostWork now = HostWork::Of(*player);
  task_->SetText(now.Words());
  const TaskDef* task = TaskOf(*player);
  // They have gone on: the field has the hint for their task of now, unless the host has written another.
  if (const std::string hint = task ? task->hint.text.Get() : ""; hint_->text() == offered_ && hint != offered_) {
    hint_->SetQuietly(hint);
    // Moves along with the field. If it kept the old hint, the next Refresh would take the new one
    // for the host's own words and no longer replace it.
    offered_ = hint;
  }
  // Showing the way needs a task whose target is found in the space; ticking off needs only the
  // task.
  guide_->SetInteractable(task && !WayTo(*task).empty());
  complete_->SetInteractable(task);
  // Whole minutes, cut off and not rounded: 119 seconds show as 1.
  since_->SetText(now.task.empty() ? "" : QueltLoc::Get("score.host.minutes", {static_cast<int>(now.seconds / 60)}));
}

void HostHelp::Told(const char* key, std::vector<std::string> more) const {
  const RoomPlayer* player = Player();
  // The player's name is the first argument and the others follow in order, so each text used with
  // Told has to count its places that way.
  QueltLoc::Arguments all{player ? Net::NameOf(player) : ""};
  all.insert(all.end(), more.begin(), more.end());
  QueltToasts::ShowKeyWith(key, ToastKind::Success, all);
}

void HostHelp::Give(float sign) {
  float amount = 0;
  RoomPlayer* player = Player();
  const ScoreDef* score = QueltScore::Setup().Score(scores_[static_cast<size_t>(score_)]);
  // Text that isn't a number, and an amount of practically 0, end here without a message, so no
  // empty change is added to the score.
  if (!player || !score || !UI::QueltNumbers::TryParse(amount_->text(), amount) || std::abs(amount) < 1e-6f) return;
  const std::string typed = Text::Trim(why_->text());
  // The button alone decides the direction: -5 typed beside the give button adds 5, and beside the
  // remove button it takes 5 away. The message too names the plain amount.
  amount = std::abs(amount);
  QueltScore::Add(score->id, sign * amount, {player}, typed.empty() ? ScoreReason("score.why.host", {}) : typed);
  Told(sign > 0 ? "score.host.help.gave" : "score.host.help.removed", {NumberShown(amount), score->Name()});
}

void HostHelp::ShowTheWay() {
  RoomPlayer* player = Player();
  const TaskDef* task = player ? TaskOf(*player) : nullptr;
  const std::string target = task ? WayTo(*task) : "";
  // Also reached when the player has gone on to a task without a place since the button was last
  // refreshed.
  if (target.empty()) return;
  const QueltGuide::AidNames usual{QueltGuide::Arrow, QueltGuide::Beacon};
  // The aids set for the task win; arrow and beacon are used only when it names none. The last
  // argument is the list and task joined by a slash, as in TickOff.
  QueltGuide::ShowFor(target, task->guide.aids.empty() ? usual : task->guide.aids, {player},
                      HostWork::Of(*player).list + "/" + task->id);
  Told("score.host.help.guided");
}

void HostHelp::TickOff() {
  RoomPlayer* player = Player();
  const TaskDef* task = player ? TaskOf(*player) : nullptr;
  if (!task) return;
  // Recorded before completing, while the task found above is still the one the player is at.
  LogHelp(*player, "complete", {{"task", task->Title()}});
  // The path is made of both ids: list "tour" and task "t3" give "tour/t3". The list is asked for
  // again here, before the completion can move the player on.
  QueltObjectives::CompleteFor(HostWork::Of(*player).list + "/" + task->id, std::vector{player});
  Told("score.host.help.completed");
}

void HostHelp::SendHint() {
  const std::string words = Text::Trim(hint_->text());
  RoomPlayer* player = Player();
  if (words.empty() || !player) return;
  // The words stay in the field afterwards, unlike a message, so the same hint can be sent again.
  ScriptHint::Show(words, {player});
  LogHelp(*player, "hint", {{"text", words}});
  Told("score.host.help.hinted");
}

void HostHelp::Send() {
  const std::string words = Text::Trim(message_->text());
  RoomPlayer* player = Player();
  if (words.empty() || !player) return;
  Net::Notice(Message, words, player);
  // Emptied after sending, so a second press finds no words and sends nothing.
  message_->SetText("");
  Told("score.host.help.messaged");
}

Task<> HostHelp::BeginAgain() {
  const RoomPlayer* player = Player();
  if (!player) co_return;
  // Only the number is kept across the question. The player may leave while the host decides, and
  // the pointer from before must not be used after the wait.
  const int32_t person = player->person;
  const auto answer =
      co_await UI::QueltPopup::Ask({.title = QueltLoc::Get("score.host.help.again.title", {Net::NameOf(player)}),
                                    .message = QueltLoc::Get("score.host.help.again.body"),
                                    .confirm = QueltLoc::Get("score.host.help.again"),
                                    .cancel = QueltLoc::Get("common.cancel"),
                                    .destructive = true});
  RoomPlayer* still = Net::WhoIs(person);
  if (answer != UI::Answer::Yes || !still) co_return;
  LogHelp(*still, "again", {});
  NewSession::For(*still);
  // Told names whoever the page is about now. If the host has turned to another player during the
  // question, the message would carry the wrong name, so it is left out.
  if (person_ == person) Told("score.host.help.began");
}

void HostHelp::GoTo() {
  const RoomPlayer* player = Player();
  const PlayerNetworkSetup* other = player ? AvatarOf(player) : nullptr;
  // A player without an avatar and a failed move end in the same warning, and the page stays open.
  // It closes only once the host has been moved.
  if (!other || !GoBeside(other->node())) return QueltToasts::ShowKey("admin.teleportFailed", ToastKind::Warning);
  ScoreHost::Close();
}

}  // namespace Quelt::Creator
