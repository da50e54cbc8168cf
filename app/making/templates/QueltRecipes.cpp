#include "app/making/templates/QueltRecipes.h"

#include "app/interface/cards/QueltCardFeel.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/panels/CreatorLinks.h"
#include "app/making/templates/SceneTemplate.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltPopup;
using UI::QueltToasts;
using UI::ToastKind;

namespace {

constexpr Vector2 Cell{292, 112};

PerRun<Own<QueltRecipes>> open;

bool SomethingStandsHere() {
  return std::ranges::any_of(*RuntimeMadeObject::All, [](const RuntimeMadeObject* element) {
    return !element->env && !element->isSceneEnvironment && element->node().position().y > SceneTemplate::Hidden;
  });
}

void Warn(std::string_view key) {
  if (!key.empty()) QueltToasts::ShowKey(key, ToastKind::Warning);
}

}  // namespace

// ---- the window

void QueltRecipes::Open() {
  open = Make<QueltRecipes>();
  QueltRecipes& window = **open;
  window.modal_ = CreatorUI::MakeModal("QueltRecipesUI", "ideas.title", Width, Height);
  window.modal_->Closing.Listen(Action<>(&QueltRecipes::Close));
  Node& footer = window.modal_->footer->node();
  CreatorUI::Hint(footer, "ideas.saves");
  CreatorUI::Spring(footer);
  if (QueltSceneTemplates::CanSave()) {
    CreatorUI::Button(footer, "templates.save", ButtonVariant::Secondary, "save", Action<>(&QueltRecipes::AskToSave),
                      ControlSize::Medium, "templates.save.tip");
  }
  window.modal_->Show(true);
  window.ShowSaved().Forget();
}

void QueltRecipes::Close() {
  if (*open && !(*open)->busy_) Own<QueltRecipes> last = std::exchange(*open, nullptr);
}

bool QueltRecipes::IsOpen() { return *open && (*open)->modal_->IsShown(); }

Task<> QueltRecipes::ShowSaved() {
  const Ref<QueltRecipes> self(this);
  CreatorUI::Hint(*modal_->body, "templates.looking");
  const std::vector<Saved> all = co_await QueltSceneTemplates::List();
  if (!self || busy_) co_return;
  Node& body = modal_->body->node();
  CreatorUI::Clear(body);
  modal_->Hug(420, 940);
  if (all.empty())
    co_return (void) CreatorUI::EmptyState(body, "lightbulb", "templates.none", "templates.none.line", 300);
  CreatorUI::Overline(body, "templates.saved");
  Box& grid = CreatorUI::Grid(body, "Saved", Cell, 12);
  for (const Saved& scene : all) AddCard(grid, scene);
  UI::QueltStagger::Play(&grid.node(), static_cast<int>(all.size()), 0.018f);
}

void QueltRecipes::AddCard(Node& grid, const Saved& scene) {
  Box& card = CreatorUI::Card(grid, "Saved_" + std::to_string(scene.row), ColorRole::SurfaceRaised, 14, 14, 6);
  Box& top = CreatorUI::Row(card, "Top", 8, 34);
  CreatorUI::Icon(top, scene.isPublic ? "public" : "lock", 22, ColorRole::Accent);
  Label& name = CreatorUI::Words(top, scene.name, TextRole::BodyStrong);
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, 0, 28, 1);
  if (scene.mine && QueltSceneTemplates::CanSave()) {
    CreatorUI::MoreMenu(top, [this, scene] {
      return std::vector{
          QueltContextMenu::Item::Keyed(scene.isPublic ? "templates.makePrivate" : "templates.makePublic",
                                        scene.isPublic ? "lock" : "public",
                                        {this, [this, scene] { ChangeVisibility(scene).Forget(); }}),
          QueltContextMenu::Item::Line(),
          QueltContextMenu::Item::Keyed("common.delete", "delete",
                                        {this, [this, scene] { AskToDelete(scene).Forget(); }}, true)};
    });
  }
  const std::string line =
      scene.line.empty() ? QueltLoc::Get(scene.isPublic ? "templates.public" : "templates.private") : scene.line;
  CreatorUI::Words(card, line, TextRole::Caption, ColorRole::TextSecondary).SetWrap(true).SetMaxLines(2);
  Image& face = *card.node().Get<Image>();
  UI::QueltCardFeel::On(card, &face, nullptr);
  card.node()
      .Add<::Button>([&](::Button& button) {
        button.target = face;
        button.tinted = false;
      })
      .clicked.Listen(Action<>(this, [this, scene] { AskToUse(scene).Forget(); }));
}

// ---- what one does with a template

Task<> QueltRecipes::ChangeVisibility(Saved scene) {
  Warn(co_await QueltSceneTemplates::SetPublic(scene, !scene.isPublic));
  if (!Ended() && IsOpen()) Open();
}

Task<> QueltRecipes::AskToDelete(Saved scene) {
  const UI::Answer answer = co_await QueltPopup::Ask({.title = QueltLoc::Get("templates.delete.title"),
                                                      .message = QueltLoc::Get("templates.delete.body", {scene.name}),
                                                      .confirm = QueltLoc::Get("common.delete"),
                                                      .cancel = QueltLoc::Get("common.cancel"),
                                                      .destructive = true});
  if (answer != UI::Answer::Yes) co_return;
  co_await QueltSceneTemplates::Delete(scene);
  if (!Ended() && IsOpen()) Open();
}

Task<> QueltRecipes::AskToUse(Saved scene) {
  if (SomethingStandsHere()) {
    const UI::Answer answer = co_await QueltPopup::Ask({.title = QueltLoc::Get("templates.use.title"),
                                                        .message = QueltLoc::Get("templates.use.body", {scene.name}),
                                                        .confirm = QueltLoc::Get("templates.use.go"),
                                                        .cancel = QueltLoc::Get("common.cancel")});
    if (answer != UI::Answer::Yes) co_return;
  }
  if (!Ended() && !busy_) co_await Use(scene);
}

void QueltRecipes::Clear(const std::string& name) {
  CreatorUI::Clear(*modal_->body);
  CreatorUI::Clear(*modal_->footer);
  CreatorUI::Words(*modal_->body, name, TextRole::Subheading).SetWrap(true);
}

Task<> QueltRecipes::Use(Saved scene) {
  const Ref<QueltRecipes> self(this);
  busy_ = true;
  Clear(scene.name);
  CreatorUI::Hint(*modal_->body, "ideas.making");
  modal_->Hug(240, 820);
  const bool worked = co_await QueltSceneTemplates::Apply(scene);
  if (!self) co_return;
  busy_ = false;
  Done(scene.name, worked);
}

void QueltRecipes::Done(const std::string& name, bool worked) {
  Clear(name);
  Node& body = modal_->body->node();
  CreatorUI::Label(body, worked ? "ideas.ready" : "ideas.failed", TextRole::Body, ColorRole::TextSecondary)
      .SetWrap(true);
  if (worked) {
    Box& next = CreatorUI::Row(body, "Next", 10, 40);
    CreatorUI::Icon(next, "bolt", 22, ColorRole::Accent);
    Factory::Size(CreatorUI::Label(next, "ideas.next.seeFlow"), -1, 28, 1);
    CreatorUI::Button(next, "check.go", ButtonVariant::Secondary, "arrow_forward", Action<>([] {
                        Close();
                        CreatorLinks::Flow();
                      }),
                      ControlSize::Small);
  }
  CreatorUI::Spring(*modal_->footer);
  CreatorUI::Button(*modal_->footer, "common.done", ButtonVariant::Primary, "check", Action<>(&QueltRecipes::Close));
  modal_->Hug(240, 820);
}

}  // namespace Quelt::Creator
