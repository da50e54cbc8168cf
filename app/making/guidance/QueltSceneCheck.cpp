/*
 * Runs the registered rules, lists what they find as cards in a window, and switches between
 * editing and a trial of the space. Add fills the rules, Find runs them, and Fill builds the
 * window for both Open and LookAgain. Try and BackToEditing share the flag `tried` with the
 * listeners in Boot: while it is set, a return to editing raises Begins, so that what was played
 * is undone by whoever listens.
 */
#include "app/making/guidance/QueltSceneCheck.h"

#include "app/files/downloads/BundleLoader.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/CloseButton.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/CreatorLauncher.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/room/QueltOnePanel.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

PerRun<std::vector<QueltSceneCheck::Rule>> rules;
PerRun<Own<CreatorModal>> modal;
PerRun<bool> tried;  // what was played since is no part of the space

void Hide() { (*modal)->Show(false); }

void AddCard(Node& body, const QueltSceneCheck::Problem& problem, bool isFault) {
  Box& card = CreatorUI::Card(body, "Problem", ColorRole::SurfaceSunken, 12, 0, 0);
  Factory::Row(card, 12, {12, 10, 8, 8});
  Factory::Size(card, -1, 60, 1).SetPreferredHeight(-1);  // higher where the line wraps
  CreatorUI::Icon(card, problem.icon, 22, isFault ? ColorRole::Warning : ColorRole::TextSecondary).pointerTarget =
      false;
  Box& words = CreatorUI::Column(card, "Words", 1);
  Factory::Size(words, 0, -1, 1);
  CreatorUI::Words(words, UI::QueltDefaultNames::Show(problem.name), TextRole::BodyStrong)
      .SetWrap(false)
      .SetOverflow(Overflow::Ellipsis);
  CreatorUI::Label(words, problem.lineKey, TextRole::Caption, ColorRole::TextSecondary);
  // The problem is captured as a copy, because the lists in Fill are gone by the time the button
  // is pressed.
  CreatorUI::Button(card, "check.go", ButtonVariant::Secondary, "arrow_forward", Action<>([problem] {
                      Hide();
                      problem.show();
                      // The element may have been deleted since the list was made, or the problem
                      // may have none and be opened by `show` alone.
                      if (!problem.element || problem.element->beingDeleted) return;
                      CreatorEdit::choose.Get()(*problem.element, true);
                      if (!problem.tab.empty()) QueltInspectorTabs::OpenSoon(problem.tab);
                    }),
                    ControlSize::Small);
}

}  // namespace

// A rule with a known lineKey is overwritten where it stands, so its place in the list stays the
// same; a new one goes to the end.
void QueltSceneCheck::Add(Rule rule) {
  auto same = std::ranges::find(*rules, rule.lineKey, &Rule::lineKey);
  same == rules->end() ? rules->push_back(std::move(rule)) : void(*same = std::move(rule));
}

std::vector<QueltSceneCheck::Problem> QueltSceneCheck::Find(bool faults) {
  std::vector<Problem> problems;
  for (const Rule& rule : *rules) {
    if (rule.isFault != faults) continue;
    for (Unfinished& one : rule.find()) {
      // A finding may bring its own line; without one it gets that of its rule, so a card has a
      // text to show.
      if (one.lineKey.empty()) one.lineKey = rule.lineKey;
      problems.push_back({std::move(one), rule.icon});
    }
  }
  return problems;
}

// Only adds to body and footer, so both must be empty before it runs. Lesser findings do not count
// as faults: with no faults and two others, the window shows the "fine" state, then the overline
// and two cards, and "check.try" is the primary button.
static void Fill() {
  constexpr float Least = 280, Most = 760;
  CreatorModal& window = **modal;
  const std::vector<QueltSceneCheck::Problem> faults = QueltSceneCheck::Find(), others = QueltSceneCheck::Find(false);
  if (faults.empty()) CreatorUI::EmptyState(*window.body, "check_circle", "check.fine", "check.fine.line", 200);
  for (const QueltSceneCheck::Problem& fault : faults) AddCard(*window.body, fault, true);
  if (!others.empty()) CreatorUI::Overline(*window.body, "check.others");
  for (const QueltSceneCheck::Problem& other : others) AddCard(*window.body, other, false);
  CreatorUI::Spring(*window.footer);
  CloseButton(*window.footer, Action<>(&Hide));
  CreatorUI::Button(*window.footer, "check.try", faults.empty() ? ButtonVariant::Primary : ButtonVariant::Secondary,
                    "visibility", Action<>([] {
                      Hide();
                      QueltSceneCheck::Try();
                    }));
  window.Hug(Least, Most);
}

void QueltSceneCheck::LookAgain() {
  // A closed window needs no refill, since Open builds its content anew.
  if (*modal && (*modal)->IsShown()) (*modal)->Refill(Action<>(&Fill));
}

void QueltSceneCheck::Open() {
  // The modal is kept between openings and made again only when its canvas is gone.
  if (!*modal || !(*modal)->canvas) {
    *modal = CreatorUI::MakeModal("QueltSceneCheckUI", "check.title", 620, 560);
    (*modal)->Closing.Listen(Action<>(&Hide));
  }
  CreatorModal& window = **modal;
  CreatorUI::Clear(*window.body);
  CreatorUI::Clear(*window.footer);
  Fill();
  window.Show(true);
  UI::QueltStagger::Play(&window.body->node(), 10, 0.018f);
}

void QueltSceneCheck::Try() {
  QueltOnePanel::Close(QueltOnePanel::Tools);
  if (!QueltEditPresenter::IsEditing()) return;
  // Editing ends before Begins is raised, so listeners find the space already in play.
  QueltEditPresenter::Instance->Session().SetEditing(false);
  tried = true;
  (*Begins)();
  UI::QueltToasts::ShowAction(QueltLoc::Get("check.try.playing"), "play_arrow", QueltLoc::Get("check.try.back"),
                              Action<>(&BackToEditing), 12);
}

void QueltSceneCheck::BackToEditing() {
  if (!QueltEditPresenter::Instance || QueltEditPresenter::IsEditing()) return;
  // Set before the switch, because the listener in Boot reads it when editing changes. It is set
  // again here since an arriving player may have cleared it, and this way back is to raise Begins
  // all the same.
  tried = true;
  QueltEditPresenter::Instance->Session().SetEditing(true);
}

void QueltSceneCheck::Boot() {
  BundleLoader::SceneBegins->Listen(Action<>([] {
    // The starting place belongs to one scene, so it must not be carried into the next.
    start_.Get().reset();
    tried = false;
  }));
  QueltCreatorNet::PlayerArrived->Listen(Action<RoomPlayer&>([](RoomPlayer&) { tried = false; }));  // now it counts
  QueltEditPresenter::Made->Listen(Action<QueltEditPresenter&>([](QueltEditPresenter& editor) {
    editor.Session().EditingChanged.Listen(&editor, [](bool editing) {
      // The exchange uses up the flag, so one trial raises Begins once on the way back. Editing
      // resumed by another way after a player has arrived finds it cleared and leaves what was
      // played as it is.
      if (editing && std::exchange(tried.Get(), false)) (*Begins)();
    });
  }));
  QueltEditRail::LauncherBuilt->Listen([](CreatorLauncher& launcher) {
    // Makes an action that closes the launcher first, so that it does not stand over the window or
    // the trial that follows.
    const auto leave = [&launcher](void (*go)()) {
      return Action<>(&launcher, [&launcher, go] {
        launcher.Hide();
        go();
      });
    };
    Node& foot = launcher.foot();
    CreatorUI::Button(foot, "check.open", ButtonVariant::Ghost, "check_circle", leave(&Open), ControlSize::Small);
    CreatorUI::Button(foot, "check.try", ButtonVariant::Secondary, "visibility", leave(&Try), ControlSize::Small);
  });
}

}  // namespace Quelt::Creator
