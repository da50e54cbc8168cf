/*
 * Holds a choice of visibility from its starting value to what is picked and typed, and draws the
 * controls for it. Begin sets the start and has to run before the rest. Picking an option or
 * turning the switch changes the choice and calls redraw, since other controls depend on it;
 * typing calls only changed. A space has its password as one of three values, a scene as a switch
 * beside its value, and Asks brings the two together for all other methods.
 */
#include "app/making/portal/VisibilityChoice.h"

#include "app/backend/access/QueltSceneVisibility.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltPasswordReveal.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Approval {

using Creator::ColorRole;
using Creator::CreatorUI;
using Creator::TextRole;
using Visibility = QueltSceneVisibility;

namespace {

// The four arrays go by the same index: the second value has the second key, icon and tip. The
// order is also that of the buttons.
struct Kind {
  std::array<std::string_view, 3> values;
  CreatorUI::Keys keys, icons, tips;
};

// Both are static, so the reference can be kept by the click handlers that Draw makes.
const Kind& KindOf(bool space) {
  static const Kind spaces{{Visibility::Listed, Visibility::Protected, Visibility::Unlisted},
                           {"visibility.listed", "visibility.protected", "visibility.unlisted"},
                           {"public", "lock", "visibility_off"},
                           {"visibility.listed.tip", "visibility.protected.tip", "visibility.unlisted.tip"}};
  static const Kind scenes{{Visibility::SceneListed, Visibility::SceneUnlisted, Visibility::ScenePrivate},
                           {"visibility.scene.listed", "visibility.scene.unlisted", "visibility.private"},
                           {"public", "link", "visibility_off"},
                           {"visibility.scene.listed.tip", "visibility.scene.unlisted.tip", "visibility.private.tip"}};
  return space ? spaces : scenes;
}

}  // namespace

void VisibilityChoice::Begin(std::string_view visibility, bool hasPassword) {
  const Kind& kind = KindOf(forSpace);
  // A value that this kind does not know, such as one left empty, becomes the first, which is the
  // listed one. It then counts as the current value too, not as a change.
  current = chosen = std::ranges::find(kind.values, visibility) == kind.values.end() ? kind.values.front() : visibility;
  // A space never uses the flag, as its value says it already. A private scene drops it, whatever
  // hasPassword says.
  currentProtect = chosenProtect = !forSpace && hasPassword && current != Visibility::ScenePrivate;
  typed.clear();
}

bool VisibilityChoice::Asks(std::string_view value, bool protect) const {
  return forSpace ? value == Visibility::Protected : protect && value != Visibility::ScenePrivate;
}

// True if the choice shuts out people who could enter before. A scene that was private already
// gives false; one newly made private gives true. With a password it is true if there was none
// before or a new one is typed, and false if the old one is kept.
bool VisibilityChoice::Closes() const {
  return chosen == Visibility::ScenePrivate ? chosen != current : Asks() && (!Asked() || !typed.empty());
}

std::string_view VisibilityChoice::Problem() const {
  // An empty field beside an existing password means that it stays, so there is nothing to check.
  // Without an existing one, the empty text is checked like any other.
  if (!Asks() || (typed.empty() && Asked())) return "";
  return forSpace ? Visibility::PasswordProblem(typed) : Visibility::ScenePasswordProblem(typed);
}

std::string_view VisibilityChoice::LineKey() const {
  if (forSpace) {
    return chosen == Visibility::Protected  ? "visibility.line.protected.space"
           : chosen == Visibility::Unlisted ? "visibility.line.unlisted.space"
                                            : "visibility.line.listed.space";
  }
  return chosen == Visibility::SceneUnlisted  ? "visibility.line.unlisted.scene"
         : chosen == Visibility::ScenePrivate ? "visibility.line.private.scene"
                                              : "visibility.line.listed.scene";
}

float VisibilityChoice::RowHeight() { return DeviceManager::IsMobile() ? 56 : 44; }

void VisibilityChoice::Draw(Node& parent, bool inForm, Action<> redraw, Action<> changed) {
  const Kind& kind = KindOf(forSpace);
  const auto place = std::ranges::find(kind.values, std::string_view(chosen)) - kind.values.begin();
  // If chosen is not among the values, place is 3, and 3 % 3 picks the first option instead of an
  // index past the end.
  const auto choices = CreatorUI::Choice(parent, "See", kind.keys, static_cast<int>(place % std::ssize(kind.values)),
                                         Action<int>(this,
                                                     [this, &kind, redraw](int picked) {
                                                       chosen = kind.values[static_cast<size_t>(picked)];
                                                       // A password typed for the former option must not be
                                                       // sent along with the new one.
                                                       typed.clear();
                                                       redraw();
                                                     }),
                                         kind.icons, kind.tips);
  if (inForm) {
    // The buttons share a row that only they lead to; in a form it is stretched to the height of
    // the form's other rows.
    Node& row = *choices.front()->node().parent();
    row.Get<LineLayout>()->SetExpand(true, true);
    UI::QueltUIFactory::Size(row, -1, RowHeight());
    CreatorUI::Hint(parent, LineKey());
  } else {
    CreatorUI::Label(parent, LineKey(), TextRole::Body, ColorRole::TextSecondary).SetWrap(true);
  }
  // While a scene is private the switch is hidden but chosenProtect is kept, so going back to
  // another option finds it as it was. Asks ignores it meanwhile.
  if (!forSpace && chosen != Visibility::ScenePrivate) {
    CreatorUI::SwitchRow(parent, "visibility.protect", inForm ? "" : "visibility.protect.hint", chosenProtect,
                         Action<bool>(this,
                                      [this, redraw](bool on) {
                                        chosenProtect = on;
                                        typed.clear();
                                        redraw();
                                      }),
                         inForm ? "visibility.protect.hint" : "");
  }
  // Either there is a field for the password, or, if there was one before, a warning that this
  // choice removes it.
  if (Asks())
    DrawPassword(parent, inForm, changed);
  else if (Asked())
    CreatorUI::Label(parent, forSpace ? "visibility.password.removed" : "visibility.password.removedScene",
                     TextRole::BodySmall, ColorRole::Warning)
        .SetWrap(true);
}

void VisibilityChoice::DrawPassword(Node& parent, bool inForm, const Action<>& changed) {
  if (!inForm) CreatorUI::Overline(parent, "visibility.password");
  const std::string_view placeholder = Asked()    ? "visibility.password.keep"
                                       : forSpace ? "visibility.password.placeholderSpace"
                                                  : "visibility.password.placeholder";
  // Starts with typed, so a redraw in the middle of writing, as when an answer from the backend
  // arrives, does not lose the text.
  TextField& field = CreatorUI::Field(parent, placeholder, typed, {}, -1, false, inForm ? RowHeight() : 38);
  field.SetContent(TextField::Content::Password);
  field.node().Add<UI::QueltPasswordReveal>();  // one has to pass it on
  field.limit = forSpace ? Visibility::PasswordMax : Visibility::ScenePasswordMaxBytes;
  // Calls changed and not redraw, which would replace the very field in which somebody is writing.
  field.changed.Listen(Action<const std::string&>(this, [this, changed](const std::string& text) {
    typed = text;
    changed();
  }));
  if (forSpace)
    CreatorUI::Hint(parent, Asked() ? "visibility.password.keepHint" : "visibility.password.hint");
  else
    CreatorUI::Hint(parent, Asked() ? "visibility.password.keepHintScene" : "visibility.password.sceneHint");
}

}  // namespace Quelt::Approval
