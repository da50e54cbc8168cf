/*
 * Builds the bar at the upper right and handles the way out of the program. A click on a button
 * with QueltQuitAction goes to Leave, which puts the question to AsksFirst before it asks the
 * application to close. Build returns references to nodes in the tree, so they last only as long
 * as those nodes.
 */
#include "app/interface/widgets/QueltTopBar.h"

#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/widgets/QueltLanguageMenu.h"
#include "app/interface/widgets/QueltQuickMusic.h"
#include "engine/scene/Application.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

QueltTopBar::Built QueltTopBar::Build(Node& parent) {
  Box& bar = Factory::Rect(parent, std::string(Name));
  // Anchor and pivot share the upper right corner, so the bar grows to the left from a width of 0
  // as the fitter widens it.
  bar.SetAnchors({1, 1}).SetPivot({1, 1}).SetSize({0, 48}).SetAnchoredPosition(Inset);
  Factory::Row(bar, 14, {}, Align::MiddleRight);
  bar.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred);

  QueltQuickMusic::Build(bar);
  QueltButton& language = Factory::Button(bar, "Language", "", ButtonVariant::Ghost, ControlSize::Medium, 0xEA07);
  QueltTooltipTarget::Explain(&language, "settings.language");
  if (auto* themed = language.label->node().Get<QueltThemedText>()) themed->SetColor(ColorRole::TextSecondary);
  language.node()
      .Add<QueltLanguageMenu>([&](QueltLanguageMenu& menu) { menu.currentLabel = language.label; })
      .Refresh();

  Factory::Divider(bar, "Divider", true);
  QueltButton& quit = Factory::IconButton(bar, "Quit", 0xF8C7, "home.tooltip.quit");
  HideIfCannotClose(quit);
  return {bar, quit};
}

QueltButton& QueltTopBar::Home(Node& bar) { return Factory::IconButton(bar, "Home", 0xE9B2, "common.home"); }

void QueltTopBar::HideIfCannotClose(Node& quit) {
  if (CanClose()) return;
  quit.SetActive(false);
  // Found by the name that Build gives it, so the two must change together.
  if (Node* divider = quit.parent() ? quit.parent()->Child("Divider") : nullptr) divider->SetActive(false);
}

void QueltTopBar::Leave() {
  // A yes means that the listener has taken over the closing.
  if (!(*AsksFirst)()) Application::Now().AskToClose();
}

void QueltQuitAction::OnCreate() {
  if (auto* button = node().Get<QueltButton>()) button->clicked.Listen(Action<>(&QueltTopBar::Leave));
  QueltTopBar::HideIfCannotClose(node());
}

}  // namespace Quelt::UI
