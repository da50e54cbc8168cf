/*
 * Runs the one window that offers ready-made activities and saved scenes, uses the chosen one and
 * shows how that went. Open lists the ideas, and ShowSaved adds the saved scenes once the backend
 * answers. A chosen card goes through Begin, the work and Done, all in the same modal. Between
 * Begin and Done busy_ is set: Open then does nothing, and Close works only if the room of the
 * work is gone. The window can go during a wait, so tasks look for that before they use its
 * members again.
 */
#include "app/making/templates/QueltRecipes.h"

#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/ActionCard.h"
#include "app/interface/panels/FootInHead.h"
#include "app/interface/questions/DeleteQuestion.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Log.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltPopup;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr Vector2 Cell{292, 0};

PerRun<Own<QueltRecipes>> recipes;

bool SomethingStandsHere() {
  // Surroundings do not count, nor does what lies at or below the height SceneTemplate::Hidden.
  return std::ranges::any_of(*RuntimeMadeObject::All, [](const RuntimeMadeObject* element) {
    return !element->env && !element->isSceneEnvironment && element->node().position().y > SceneTemplate::Hidden;
  });
}

void Warn(std::string_view key) {
  // An empty key means that all went well, as in the problems that QueltSceneTemplates returns.
  if (!key.empty()) QueltToasts::ShowKey(key, ToastKind::Warning);
}

}  // namespace

// ---- the window

void QueltRecipes::Open() {
  // Work under way still needs its window for the result, so it is not replaced.
  if (*recipes && (*recipes)->busy_) return;
  if (!IsOpen()) QueltToasts::DismissAll();  // one of them offers this window
  Close();
  recipes = Make<QueltRecipes>();
  QueltRecipes& window = **recipes;
  window.modal_ = CreatorUI::MakeModal("QueltRecipesUI", "ideas.title", Width, Height);
  window.modal_->Closing.Listen(Action<>(&QueltRecipes::Close));
  Node& footer = window.modal_->footer->node();
  FootInHead::Hint(*window.modal_, "ideas.saves");
  if (QueltSceneTemplates::CanSave()) {
    CreatorUI::Button(footer, "templates.save", ButtonVariant::Secondary, "save", Action<>(&QueltRecipes::AskToSave),
                      ControlSize::Medium, "templates.save.tip");
  }
  window.AddIdeas("ideas.ideas", false);
  window.AddIdeas("ideas.templates", true);
  window.modal_->Hug(420, 940);
  window.modal_->Show(true);
  // Asked for once the window is on screen, so a slow answer holds up only this part of it.
  if (QueltSceneTemplates::CanSee()) window.ShowSaved().Forget();
}

void QueltRecipes::Boot() {
  constexpr float Seconds = 14;
  static PerRun<std::string> told;  // in which scene
  QueltEditPresenter::Made->Listen([](QueltEditPresenter& editor) {
    editor.Session().EditingChanged.Listen(&editor, [](bool editing) {
      const SceneMaker* maker = SceneMaker::Instance.Get();
      const std::string scene = maker && maker->myTP ? maker->myTP->Id.value_or("") : "";
      // `told` keeps only the last scene with an offer. Going in and out of editing there does not
      // repeat it, but after scenes A and B it comes again in A. Without a scene id there is no
      // offer.
      if (!editing || scene.empty() || *told == scene || SomethingStandsHere()) return;
      told = scene;
      UI::QueltToasts::ShowAction(QueltLoc::Get("ideas.empty"), "lightbulb", QueltLoc::Get("ideas.empty.see"),
                                  Action<>(&QueltRecipes::Open), Seconds);
    });
  });
}

void QueltRecipes::Close() {
  // A busy window stays, so that Done has somewhere to show the result. Once the room in which the
  // work began is gone, the window may go all the same.
  if (*recipes && (!(*recipes)->busy_ || !(*recipes)->room_))
    CreatorModal::LetGo(std::exchange(*recipes, nullptr), &QueltRecipes::modal_);
}

bool QueltRecipes::IsOpen() { return *recipes && (*recipes)->modal_->IsShown(); }

std::vector<QueltRecipes::Idea> QueltRecipes::Offered() {
  // A copy, so the full list stays whole for later calls. One unregistered block is enough to drop
  // an idea; an idea without needs stays.
  std::vector<Idea> offered = *ideas_;
  std::erase_if(offered,
                [](const Idea& idea) { return !std::ranges::all_of(idea.needs, &BlockCommandRegistry::IsRegistered); });
  return offered;
}

void QueltRecipes::AddIdeas(std::string_view titleKey, bool whole) {
  std::vector<Idea> ideas = Offered();
  std::erase_if(ideas, [&](const Idea& idea) { return idea.whole != whole; });
  // Without this an empty group would still get its heading.
  if (ideas.empty()) return;
  Node& body = modal_->body->node();
  CreatorUI::Overline(body, titleKey);
  Box& grid = CreatorUI::Grid(body, std::string(titleKey), Cell, 12);
  // Each press holds its own copy of the idea, since this list ends with the method.
  for (const Idea& idea : ideas) {
    ActionCard(grid, {.name = "Idea_" + idea.id,
                      .icon = idea.icon,
                      .title = QueltLoc::Get("ideas." + idea.id),
                      .line = QueltLoc::Get("ideas." + idea.id + ".line"),
                      .press = {this, [this, idea] { Use(idea).Forget(); }},
                      .picture = "QUELT/Pictures/Ideas/" + idea.id});
  }
  UI::QueltStagger::Play(&grid.node(), static_cast<int>(ideas.size()), 0.018f);
}

// Also after a change: until then all stays as it was, and nobody has to scroll there again.
Task<> QueltRecipes::ShowSaved() {
  // Does not keep the window alive, but tells after the wait whether it is still there.
  const Ref<QueltRecipes> self(this);
  const bool alone = Offered().empty(), again = static_cast<bool>(saved_);
  if (!again) {
    saved_ = CreatorUI::Column(*modal_->body, "SavedScenes", 14).node();
    CreatorUI::Hint(*saved_, "templates.looking");
  }
  const std::optional<std::vector<Saved>> known = co_await QueltSceneTemplates::List();
  // During the wait the window may have closed, or Begin may have cleared the body and the column
  // with it.
  if (!self || busy_ || !saved_) co_return;
  // A refresh that fails leaves the old list standing. Only the first time is there nothing to
  // keep, and then the hint below takes the place of the list.
  if (!known && again) co_return Warn("common.offline");
  CreatorUI::Clear(*saved_);
  const std::vector<Saved> all = known.value_or(std::vector<Saved>());
  if (!known) {
    CreatorUI::Hint(*saved_, "common.offline");
  } else if (!all.empty()) {
    CreatorUI::Overline(*saved_, "templates.saved");
    Box& grid = CreatorUI::Grid(*saved_, "Saved", Cell, 12);
    for (const Saved& scene : all) AddCard(grid, scene);
    if (!again) UI::QueltStagger::Play(&grid.node(), static_cast<int>(all.size()), 0.018f);
  } else if (alone) {
    CreatorUI::EmptyState(*saved_, "lightbulb", "templates.none", "templates.none.line", 300);
  } else {
    // The ideas already fill the window, so an empty list needs no words. The column goes at once,
    // before Hug measures, and saved_ is empty from then on.
    DestroyNow(*saved_);
  }
  modal_->Hug(420, 940);
}

void QueltRecipes::AddCard(Node& grid, const Saved& scene) {
  const std::string line =
      scene.line.empty() ? QueltLoc::Get(scene.isPublic ? "templates.public" : "templates.private") : scene.line;
  Box& top = ActionCard(grid, {.name = "Saved_" + std::to_string(scene.row),
                               .icon = scene.isPublic ? "public" : "lock",
                               .title = scene.name,
                               .line = line,
                               .press = {this, [this, scene] { AskToUse(scene).Forget(); }}});
  // Only one's own templates get the menu, and only while one may save.
  if (!scene.mine || !QueltSceneTemplates::CanSave()) return;
  CreatorUI::MoreMenu(top, [this, scene] {
    return std::vector{QueltContextMenu::Item::Keyed(scene.isPublic ? "templates.makePrivate" : "templates.makePublic",
                                                     scene.isPublic ? "lock" : "public",
                                                     {this, [this, scene] { ChangeVisibility(scene).Forget(); }}),
                       QueltContextMenu::Item::Line(),
                       QueltContextMenu::Item::Keyed("common.delete", "delete",
                                                     {this, [this, scene] { AskToDelete(scene).Forget(); }}, true)};
  });
}

// ---- what one does with a template

Task<> QueltRecipes::ChangeVisibility(Saved scene) {
  Warn(co_await QueltSceneTemplates::SetPublic(scene, !scene.isPublic));
  // Also after a problem: SetPublic can change the public list and then fail at the description,
  // so what the cards show may be out of date.
  if (!Ended() && saved_) co_await ShowSaved();
}

Task<> QueltRecipes::AskToDelete(Saved scene) {
  const std::string title = QueltLoc::Get("templates.delete.title"),
                    message = QueltLoc::Get("templates.delete.body", {scene.name});
  if (!co_await UI::MeansToDelete(title, message)) co_return;
  co_await QueltSceneTemplates::Delete(scene);
  if (!Ended() && saved_) co_await ShowSaved();
}

Task<> QueltRecipes::AskToUse(Saved scene) {
  if (SomethingStandsHere()) {
    const UI::Answer answer = co_await QueltPopup::Ask({.title = QueltLoc::Get("templates.use.title"),
                                                        .message = QueltLoc::Get("templates.use.body", {scene.name}),
                                                        .confirm = QueltLoc::Get("templates.use.go"),
                                                        .cancel = QueltLoc::Get("common.cancel")});
    if (answer != UI::Answer::Yes) co_return;
  }
  // While the question stood, the window may have closed or another card may have begun its work.
  if (!Ended() && !busy_) co_await Use(scene);
}

void QueltRecipes::Clear(const std::string& name) {
  CreatorUI::Clear(*modal_->body);
  CreatorUI::Clear(*modal_->footer);
  // Open put this hint into the head, so clearing body and footer does not reach it. When Done
  // clears a second time, it is usually gone already.
  if (Node* hint = modal_->title->node().parent()->Child("ideas.saves")) Destroy(*hint);
  CreatorUI::Words(*modal_->body, name, TextRole::Subheading).SetWrap(true);
}

void QueltRecipes::Begin(const std::string& name) {
  busy_ = true;
  // Close compares nothing, but only looks whether this room still exists.
  room_ = Scenes::Active();
  Clear(name);
  CreatorUI::Hint(*modal_->body, "ideas.making");
  modal_->Hug(240, 820);
}

Task<> QueltRecipes::Use(Saved scene) {
  const Ref<QueltRecipes> self(this);
  Begin(scene.name);
  bool worked = false;
  // An exception must not skip Done: busy_ would stay set, and Close would go on refusing while
  // the room is there.
  try {
    worked = co_await QueltSceneTemplates::Apply(scene);
  } catch (...) {
    LogEscaped("A saved scene", std::current_exception());
  }
  if (self) Done(scene.name, worked, {NewActivity::SeeScripts(), NewActivity::TryIt()});
}

Task<> QueltRecipes::Use(Idea idea) {
  // Two quick presses would otherwise run two activities in one window.
  if (busy_) co_return;
  const Ref<QueltRecipes> self(this);
  const std::string name = QueltLoc::Get("ideas." + idea.id);
  Begin(name);
  const Own<NewActivity> activity = Make<NewActivity>();
  // Lives to the end of the method, so the actions in `placed` fall within it as well as the
  // elements and scripts.
  const QueltEditRecorder::Together oneEntry;
  bool worked = false;
  try {
    // Place is reached only if `make` gave true; otherwise what it collected is dropped with the
    // activity.
    worked = co_await idea.make(activity, idea.id) && co_await activity->Place(name);
  } catch (...) {
    LogEscaped("A ready-made activity", std::current_exception());
  }
  // One of the two lists runs, after an exception too, and whether or not the window is still
  // there: these actions concern the scene and the documents.
  for (const Action<>& act : worked ? activity->placed : activity->failed) act();
  if (self) Done(name, worked, activity->next, activity->isTight());
}

void QueltRecipes::Done(const std::string& name, bool worked, const Steps& next, bool tight) {
  // First of all, or the buttons made below could not close the window.
  busy_ = false;
  Clear(name);
  Node& body = modal_->body->node();
  CreatorUI::Label(body, worked ? "ideas.ready" : "ideas.failed", TextRole::Body, ColorRole::TextSecondary)
      .SetWrap(true);
  if (worked && tight) CreatorUI::Label(body, "ideas.tight", TextRole::Body, ColorRole::Warning).SetWrap(true);
  std::vector<Ref<LayoutSize>> sizes;
  float widest = 0;
  // After a failure there is nothing to go on with, so no steps are shown.
  for (const NewActivity::Next& step : worked ? next : Steps()) {
    Box& row = CreatorUI::Row(body, "Next", 10, 40);
    CreatorUI::Icon(row, step.icon, 22, ColorRole::TextSecondary);
    Factory::Size(CreatorUI::Label(row, step.key), -1, 28, 1);
    // The action owns a copy of `go`, because `step` does not outlast this method.
    QueltButton& button =
        CreatorUI::Button(row, step.goKey, ButtonVariant::Secondary, step.goIcon, Action<>([go = step.go] {
                            Close();
                            go();
                          }),
                          ControlSize::Small);
    widest = std::max(widest, Layout::Preferred(*button.node().Get<Box>(), 0));
    sizes.emplace_back(Factory::Size(button));
  }
  // The widest is known only after all rows are made. With preferred widths of 80 and 110, both
  // buttons get at least 110 and line up.
  for (const Ref<LayoutSize>& size : sizes) size->SetMinWidth(widest);
  CreatorUI::Spring(*modal_->footer);
  CreatorUI::Button(*modal_->footer, "common.done", ButtonVariant::Primary, "check", Action<>(&QueltRecipes::Close));
  modal_->Hug(240, 820);
}

}  // namespace Quelt::Creator
