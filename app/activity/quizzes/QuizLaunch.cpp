/*
 * Gathers a host's choices in one window and starts a run from them. Open waits for the library
 * and makes the single instance at the first call; Build then resets the choices before Fill draws
 * the window. The controls write straight into chosen_, whom_ and options_, so Go finds them there
 * and has no form to collect. When the choice of whom changes, or people come and go, BuildDetail
 * redraws that part alone. Launch starts the run and hands its id to the host's desk.
 */
#include "app/activity/quizzes/QuizLaunch.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/quizzes/QuizHost.h"
#include "app/activity/screens/QueltObjectScreen.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/FieldName.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/making/documents/LibraryReading.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/panels/CreatorPick.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltToasts, UI::ToastKind;

namespace {
constexpr int LaunchOrder = 29004;
constexpr float LaunchWidth = 640;

// The first one, if none is chosen or that one is gone.
size_t IndexOf(const std::vector<std::string>& ids, const std::optional<std::string>& chosen) {
  // Of the ids a, b, c with b chosen, this gives 1. With none chosen, or one that is no longer
  // listed, the search ends at ids.end() and gives 0, so whoever indexes with the result needs at
  // least one id.
  const auto found = chosen ? std::ranges::find(ids, *chosen) : ids.end();
  return found == ids.end() ? 0 : static_cast<size_t>(found - ids.begin());
}

// Where one chooses: beside the name of what, and on phones below it, where letters are too large for that.
Node& Named(Node& parent, std::string_view key, std::string_view tipKey = {}) {
  if (!UI::QueltPhoneSize::IsPhone()) return CreatorUI::LabelledRow(parent, key, 170, tipKey);
  FieldName(parent, key);
  return CreatorUI::Row(parent, std::string(key), 0);
}

void Wide(const std::vector<QueltButton*>& choices) { UI::QueltUIFactory::FillWidth(*choices[0]->node().parent()); }
}  // namespace

Task<> QuizLaunch::Open(std::string quiz) {
  // A failed read stops the window only when Here() has nothing to offer either; quizzes that are
  // known already can still be launched.
  if (!co_await IsRead(&QuizLibrary::Library()) && QueltQuizzes::Here().empty())
    co_return QueltToasts::ShowKey("quiz.launch.failed", ToastKind::Error);
  if (!instance_) {
    instance_ = Scenes::Kept().Add("QueltQuizLaunch").Add<QuizLaunch>();
    // Done with the instance, so that each event is listened to once, however often the window
    // opens.
    for (auto* event : {&Net::PlayerArrived, &Net::PlayerLeft})
      (*event)->Listen(instance_.Get(), &QuizLaunch::HearPeople);
  }
  instance_->Build(quiz);
}

void QuizLaunch::Build(const std::string& quiz) {
  modal_ = CreatorUI::MakeModal("QueltQuizLaunch", "quiz.launch.title", LaunchWidth, 0, true, LaunchOrder);
  modal_->Closing.Listen(this, [this] { modal_ = nullptr; });
  // Each window starts from the defaults: the people, role or board of an earlier launch don't
  // carry over.
  options_ = {};
  whom_ = Everyone;
  chosen_ = quiz;
  modal_->Refill({this, &QuizLaunch::Fill});
  modal_->Show(true);
}

void QuizLaunch::Fill() {
  CreatorPick::Options choices;
  for (const QuizDef& one : QueltQuizzes::Here())
    choices.push_back({one.id, one.Name(), QueltOrganizer::BelongsHere(QuizDef::Kind, one.id)});
  if (choices.empty()) return BuildEmpty();
  // An empty or unlisted id falls back to the first quiz marked as here, else to the first in the
  // list. With q1 elsewhere and q2 here, an empty chosen_ becomes q2. It is stored without a
  // click, because Go launches chosen_ as it stands.
  if (std::ranges::find(choices, chosen_, &CreatorPick::Option::id) == choices.end()) {
    const auto first = std::ranges::find_if(choices, &CreatorPick::Option::here);
    chosen_ = first != choices.end() ? first->id : choices[0].id;
  }
  const auto [left, right] = Halves::In(*modal_->body);
  CreatorPick::Field(Named(left, "quiz.launch.quiz"), std::move(choices), chosen_,
                     {this, [this](const std::string& id) { chosen_ = id; }});
  BuildWhom(left);
  BuildHow(left, right);
  Node& footer = modal_->footer->node();
  CreatorUI::Spring(footer);
  CreatorUI::Button(footer, "common.cancel", ButtonVariant::Secondary, "", {this, [this] { modal_ = nullptr; }});
  CreatorUI::Button(footer, "quiz.launch.go", ButtonVariant::Primary, "play_arrow", {this, &QuizLaunch::Go});
}

void QuizLaunch::BuildEmpty() {
  CreatorLinks::Row(modal_->body->node(), "quiz.launch.noQuizzes", "quiz.new",
                    {this,
                     [this] {
                       modal_ = nullptr;
                       QueltLibrary::OpenNew(QuizDef::Kind);
                     }},
                    "add");
}

// ---- for whom

void QuizLaunch::BuildWhom(Node& body) {
  Wide(CreatorUI::Choice(Named(body, "quiz.launch.forWhom"), "Whom",
                         {"quiz.launch.whom.everyone", "quiz.launch.whom.role", "quiz.launch.whom.people"}, whom_,
                         {this, [this](int whom) {
                            whom_ = static_cast<Whom>(whom);
                            // Both limits are dropped first, as everyone must have neither;
                            // BuildDetail then sets the one that belongs to the new choice.
                            options_.to.reset();
                            options_.role.reset();
                            BuildDetail();
                          }}));
  detail_ = CreatorUI::Column(body, "WhomDetail", 6).node();
  BuildDetail();
}

void QuizLaunch::BuildDetail() {
  Node& box = *detail_;
  CreatorUI::Clear(box);
  if (whom_ == People) return BuildPeople(box);
  if (whom_ == Everyone) return;
  const std::vector<RoleDef>& roles = QueltPlayers::Setup().roles;
  if (roles.empty()) {
    options_.role.reset();
    CreatorLinks::ToTool(box, "quiz.launch.noRoles", "players");
    return;
  }
  std::vector<std::string> names, ids;
  for (const RoleDef& role : roles) {
    names.push_back(role.Name());
    ids.push_back(role.id);
  }
  const size_t chosen = IndexOf(ids, options_.role);
  // Stored at once, so that the role shown is also the one launched when the host never touches
  // the dropdown.
  options_.role = ids[chosen];
  // The callback needs its own copy of ids: the local list is gone by the time somebody picks from
  // the dropdown.
  CreatorUI::Dropdown(Named(box, "quiz.launch.role"), names, static_cast<int>(chosen),
                      {this, [this, ids](int index) { options_.role = ids[static_cast<size_t>(index)]; }});
}

// Who comes meanwhile can be chosen, too. Those who were chosen stay so.
void QuizLaunch::HearPeople(RoomPlayer&) {
  if (!modal_ || !detail_ || whom_ != People) return;
  // It waits while the list is in use: something else may be chosen by then.
  CreatorUI::Refill(*detail_, {this, &QuizLaunch::BuildDetail});
}

void QuizLaunch::BuildPeople(Node& box) {
  // The old choice is taken out and an empty list put in its place. So options_.to has a value
  // from here on, which the ticks need, and Go can tell "nobody picked" from "no such limit". With
  // 3 and 5 chosen and only 3 and 7 present, the loop puts back 3 alone.
  const std::vector<int32_t> chosen =
      std::exchange(options_.to, std::vector<int32_t>()).value_or(std::vector<int32_t>());
  for (const RoomPlayer* player : Net::EveryoneNow()) {
    const bool isChosen = std::ranges::count(chosen, player->actor) > 0;
    if (isChosen) options_.to->push_back(player->actor);
    const auto tick = [this, actor = player->actor](bool on) {
      // Removed even when switched on, so that no actor stands in the list twice.
      std::erase(*options_.to, actor);
      if (on) options_.to->push_back(actor);
    };
    CreatorLists::SwitchRow(box, Net::NameOf(player), isChosen, {this, tick});
  }
}

// ---- how

// A screen of the space can show it, too.
void QuizLaunch::BuildWhere(Node& body) {
  std::vector<std::string> names{QueltLoc::Get("quiz.launch.where.each")}, ids{""};
  for (const QueltObjectScreen* screen : QueltObjectScreen::Present()) {
    // An empty id means the first entry, no board, so a screen without an id couldn't be told from
    // it.
    if (screen->Id().empty()) continue;
    names.push_back(QueltLoc::Get("quiz.launch.where.board", {screen->Name()}));
    ids.push_back(screen->Id());
  }
  const size_t chosen = IndexOf(ids, options_.board);
  // Index 0 also comes out when the chosen screen is gone. Its id is dropped then, so that the
  // launch matches what the dropdown shows.
  if (chosen == 0) options_.board.reset();
  CreatorUI::Dropdown(Named(body, "quiz.launch.where", "quiz.launch.where.tip"), names, static_cast<int>(chosen),
                      {this, [this, ids](int index) {
                         const std::string& id = ids[static_cast<size_t>(index)];
                         options_.board = id.empty() ? std::nullopt : std::optional(id);
                       }});
}

void QuizLaunch::BuildHow(Node& body, Node& rules) {
  Wide(CreatorUI::Choice(Named(body, "quiz.launch.how"), "How", {"quiz.launch.selfPaced", "quiz.launch.live"},
                         options_.live,
                         {this,
                          [this](int how) {
                            // The extras are only hidden: what was switched there stays in
                            // options_ and shows again when live is chosen once more.
                            options_.live = how == 1;
                            extras_->SetActive(options_.live);
                          }},
                         {}, {"quiz.launch.selfPaced.tip", "quiz.launch.live.tip"}));
  BuildWhere(body);
  // Each switch carries a pointer to its member of options_, copied into the callback because the
  // parameter ends with this call.
  const auto add = [this](Node& parent, const char* key, const char* hint, bool LaunchOptions::* option) {
    CreatorUI::SwitchRow(parent, key, hint, options_.*option,
                         {this, [this, option](bool on) { options_.*option = on; }});
  };
  add(rules, "quiz.launch.late", "quiz.launch.late.hint", &LaunchOptions::lateJoin);
  add(rules, "quiz.launch.record", "quiz.launch.record.hint", &LaunchOptions::record);
  add(rules, "quiz.launch.showScore", "", &LaunchOptions::showScore);
  Box& extras = CreatorUI::Column(rules, "Extras", 10);
  extras_ = extras.node();
  CreatorUI::Overline(extras, "quiz.launch.extras");
  add(*extras_, "quiz.launch.leaderboard", "quiz.launch.leaderboard.hint", &LaunchOptions::leaderboard);
  add(*extras_, "quiz.launch.speed", "quiz.launch.speed.hint", &LaunchOptions::speed);
  add(*extras_, "quiz.launch.percentages", "quiz.launch.percentages.hint", &LaunchOptions::percentages);
  add(*extras_, "quiz.launch.sounds", "", &LaunchOptions::sounds);
  extras_->SetActive(options_.live);
}

void QuizLaunch::Go() {
  // Checked before the window closes, so that the host can still pick somebody and keeps the other
  // choices.
  if (options_.to && options_.to->empty()) return QueltToasts::ShowKey("quiz.launch.choosePeople", ToastKind::Warning);
  modal_ = nullptr;
  // A maker who tries it out alone takes the quiz, too.
  options_.led = whom_ == Everyone && Net::EveryoneNow().size() > 1;
  Launch(chosen_, options_).Forget();
}

Task<> QuizLaunch::Launch(std::string quiz, LaunchOptions options) {
  const std::optional<QuizRunState> run = co_await QueltQuizzes::Launch(quiz, std::move(options));
  if (!run) co_return;
  QueltLibrary::BackToRoom();  // it is played there
  QueltToasts::ShowKeyWith("quiz.launch.done", ToastKind::Success, {QuizLibrary::Library().NameOf(quiz)});
  QuizHost::Watch(run->run);
}

}  // namespace Quelt::Creator
