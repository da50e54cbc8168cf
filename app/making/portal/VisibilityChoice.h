#pragma once
#include <optional>
#include <string>

#include "base/Action.h"
#include "engine/scene/Node.h"

class TextField;

namespace Quelt::Approval {

// Who may see a space or a scene, as somebody is choosing it: what was saved, what is chosen now, and the password that
// is typed. A space asks for its password by a choice of its own, a scene by a switch beside the choice.
class VisibilityChoice final : public Object {
 public:
  explicit VisibilityChoice(bool space) : forSpace(space) {}
  const bool forSpace;
  std::string current, chosen;
  bool currentProtect = false, chosenProtect = false;
  std::string typed;

  void Begin(std::string_view visibility, bool hasPassword = false);
  bool Asks() const { return Asks(chosen, chosenProtect); }
  bool Asked() const { return Asks(current, currentProtect); }
  bool Pending() const { return chosen != current || Asks() != Asked() || (Asks() && !typed.empty()); }
  bool Closes() const;               // then those inside who may not edit are sent home
  std::string_view Problem() const;  // the key of a text; empty when it can be saved

  static float RowHeight();  // of all fields and choices in a form

  // `redraw` comes after a choice, `changed` after each letter of the password.
  void Draw(Node& parent, bool inForm, Action<> redraw, Action<> changed);

 private:
  bool Asks(std::string_view value, bool protect) const;
  std::string_view LineKey() const;
  void DrawPassword(Node& parent, bool inForm, const Action<>& changed);
};

}  // namespace Quelt::Approval
