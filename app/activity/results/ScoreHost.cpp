/*
 * Runs one window for whoever leads a session, with a tab for the people at work and one for past
 * sessions. The window is built on the first Open and afterwards just shown or hidden; while it is
 * shown, OnFrame refreshes the session's state and the tab in front. Ending a session takes two
 * steps: AskEnd asks and notes the session in asked_, and HearEnded takes it out again once the
 * end is reported. Open, Close and IsOpen go through instance_, which OnCreate sets, and do
 * nothing useful before that.
 */
#include "app/activity/results/ScoreHost.h"

#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/quizzes/results/QueltQuizReview.h"
#include "app/activity/results/HostHelp.h"
#include "app/activity/results/HostWork.h"
#include "app/activity/results/PastSessions.h"
#include "app/activity/results/ResultFigures.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/roles/QueltHostView.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/scoring/ScoreDesk.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/hub/QueltSessions.h"
#include "app/room/RoomTool.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Text.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;

namespace {

// The line below a person's name on the board of roles: their task, their first score, and answers that wait to be
// checked.
std::string Doing(const RoomPlayer& player) {
  const HostWork work = HostWork::Of(player);
  const QueltObjectives* list = QueltObjectives::Find(work.list);
  std::vector<std::string> facts;
  // InUse can be true through rules or badges alone, with no score in the setup, so the list is
  // also checked before scores[0] is read.
  if (const std::vector<ScoreDef>& scores = QueltScore::Setup().scores; ScoreHud::InUse() && !scores.empty())
    facts.push_back(ScoreHud::Words(scores[0], QueltScore::Get(scores[0].id, &player)) + " " + scores[0].Name());
  // Nobody shall learn who has written what in an anonymous quiz: such answers name no attempt.
  const auto unread = static_cast<int>(std::ranges::count_if(
      QueltQuizReview::Pending(), [&](const auto& one) { return player.Is(one.actor) && one.attempt; }));
  if (unread) facts.push_back(QueltLoc::Plural("players.host.toCheck", unread, {unread}));
  // Either line may be empty: the first without a list of objectives, the second without facts.
  // Erasing empties before the join keeps a lone line from getting a stray line break.
  std::vector<std::string> lines{list ? list->Title() + " : " + work.task : "", Text::Join(facts, "  ·  ")};
  std::erase(lines, "");
  return Text::Join(lines, "\n");
}

}  // namespace

// Meant to run once: a second call would put Doing on the board's lines twice. The tool opens the
// window through a lambda because a plain pointer to Open would lose its default tab.
void ScoreHost::Boot() {
  Scenes::Kept().Add("ScoreHost").Add<ScoreHost>();
  HostHelp::Boot();
  QueltHostView::Lines->push_back(&Doing);
  RoomTools::Add({.id = "results",
                  .group = RoomTool::Group::Leading,
                  .order = 2,
                  .icon = "timeline",
                  .label = "score.host.button",
                  .tip = "score.host.button.line",
                  .press = [] { Open(); },
                  .shown = [] { return Net::Online() && QueltPlayers::HostsHere(); },
                  .lit = &ScoreHost::IsOpen});
}

void ScoreHost::OnCreate() {
  instance_ = this;
  Net::InRoomChanged->Listen(Action<bool>(this, [](bool in) {
    if (!in && !Net::Online()) Close();  // the next session may just begin
  }));
  // The setup can change before the window was first opened, when people_ is still null.
  QueltPlayers::SetupChanged->Listen(Action<>(this, [this] {
    if (people_) people_->SetupChanged();
  }));
  // IsOpen implies that Build has run, so past_ needs no check of its own.
  QueltSessions::Changed->Listen(Action<>(this, [this] {
    if (IsOpen()) past_->SessionChanged();
  }));
  ScoreDesk::SessionEnded->Listen(this, &ScoreHost::HearEnded);
}

bool ScoreHost::IsOpen() { return instance_ && instance_->studio_ && instance_->studio_->IsShown(); }

void ScoreHost::Close() {
  if (IsOpen()) instance_->studio_->Show(false);
}

void ScoreHost::Open(std::string_view tab) {
  if (!instance_) return;
  // Everything below uses studio_ and people_, which exist only from the first Build on.
  if (!instance_->studio_) instance_->Build();
  const SceneMaker* maker = SceneMaker::Instance.Get();
  instance_->said_.clear();  // the language may be another one by now
  Studio& studio = *instance_->studio_;
  studio.SetName(maker && maker->myTP ? maker->myTP->Titre.value_or("") : "");
  // A window that was hidden may still have this tab in front, with people from last time, so they
  // are built anew. This must be asked before OpenTab, after which both tabs would be the same.
  if (studio.tab() == tab && tab == "people") instance_->people_->Build();
  studio.OpenTab(tab);
  studio.Show(true);
}

// people_ and past_ are made before the tabs are added, since the tabs' actions use them without a
// check.
void ScoreHost::Build() {
  studio_ = Studio::Make("QueltScoreHost", {.list = false, .strip = true, .detailsWidth = 360});
  studio_->Closing.Listen(Action<>(&ScoreHost::Close));
  studio_->Dropped.Listen(Action<>(&ScoreHost::Close));  // Escape: one makes nothing here that one could lose
  people_ = Make<HostPeople>(*studio_);
  past_ = Make<PastSessions>(*studio_);
  studio_->AddTab("people", "timeline", "score.host.live", {this, [this] {
                                                              past_->Leave();
                                                              people_->Build();
                                                            }});
  studio_->AddTab("past", "history", "score.host.past", {this, [this] { past_->Build(); }});
  Node& right = *studio_->bar().node().Child("Right");
  // state_ and end_ share one spot at the front of the bar: ShowSession shows one and hides the
  // other.
  state_ = CreatorUI::Words(right, "", TextRole::BodySmall, ColorRole::TextSecondary);
  state_->SetWrap(false);
  state_->node().SetIndex(0);
  end_ = CreatorUI::Button(right, "score.host.end", ButtonVariant::Secondary, "flag",
                           Action<>([] { AskEnd().Forget(); }), ControlSize::Medium, "score.host.end.tip");
  end_->node().name = "EndSession";
  end_->node().SetIndex(1);
}

void ScoreHost::OnFrame() {
  if (!IsOpen()) return;
  ShowSession();
  if (studio_->tab() == "people")
    people_->Refresh();
  else
    past_->Refresh();
}

// Runs each frame but touches the nodes only when the state's word differs from said_. The first
// that fits wins: ending, none, empty, running. With a session on and nobody but hosts in the room
// it is "empty", so the button gives way to a text.
void ScoreHost::ShowSession() {
  const bool ending = QueltSessions::Ending(), none = QueltSessions::Current().empty();
  const auto learns = [](const RoomPlayer* player) { return !QueltPlayers::IsHost(player); };
  // True for an empty room as well, as none_of holds when there is nobody to test.
  const bool empty = std::ranges::none_of(Net::EveryoneNow(), learns);
  const std::string now = ending ? "ending" : none ? "none" : empty ? "empty" : "running";
  if (now == said_) return;
  said_ = now;
  end_->node().SetActive(now == "running");
  state_->node().SetActive(now != "running");
  // The word is also the end of the text's key, so a new state needs a text of that name.
  if (now != "running") state_->SetText(QueltLoc::Get("score.host.session." + now));
}

Task<> ScoreHost::AskEnd() {
  // Counts answers from anonymous quizzes too, which Doing leaves out: a bare total names nobody.
  const int unread = static_cast<int>(QueltQuizReview::Pending().size());
  const std::string waits = unread ? QueltLoc::Plural("players.host.toCheck", unread, {unread}) + "\n\n" : "";
  const auto answer = co_await UI::QueltPopup::Ask({.title = QueltLoc::Get("score.host.end.title"),
                                                    .message = waits + QueltLoc::Get("score.host.end.body"),
                                                    .confirm = QueltLoc::Get("score.host.end.confirm"),
                                                    .cancel = QueltLoc::Get("common.cancel"),
                                                    .destructive = true});
  // The popup may stay open for long, so instance_ is checked again after the wait.
  if (answer != UI::Answer::Yes || !instance_) co_return;
  // Noted before EndSession, after which the current session may be another or none.
  instance_->asked_ = QueltSessions::Current();
  QueltScore::EndSession(true);
  Close();
}

// Only the service knows whether it could be ended.
void ScoreHost::HearEnded() {
  // Taking the value out gives one toast at most for each yes. An end that was not asked for here
  // finds asked_ empty and shows nothing.
  const std::string session = std::exchange(asked_, {});
  if (session.empty()) return;
  constexpr float Shown = 12;  // seconds
  // The action holds its own copy of the session, as it may be pressed long after this method has
  // returned. It opens the tab first and then picks the session in it.
  UI::QueltToasts::ShowAction(QueltLoc::Get("score.host.ended"), "flag", QueltLoc::Get("score.host.ended.see"),
                              Action<>([session] {
                                Open("past");
                                instance_->past_->Pick(session);
                              }),
                              Shown);
}

}  // namespace Quelt::Creator
