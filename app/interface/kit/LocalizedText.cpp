/*
 * Looks up the text for a key, fills in its arguments and sets it on a label, again each time the
 * language change is announced. Key and arguments are kept for that purpose.
 */
#include "app/interface/kit/LocalizedText.h"

#include "base/Text.h"

namespace Quelt::UI {

Label* LocalizedText::Target() {
  if (!label) label = node().Get<Label>();
  return label.Get();
}

void LocalizedText::Apply() {
  if (key.empty() || !Target()) return;
  std::string text = QueltLoc::Get(key, arguments);
  label->SetText(upperCase ? Text::Upper(text) : text);
}

void LocalizedText::SetKey(std::string_view newKey, QueltLoc::Arguments newArguments) {
  key = newKey;
  arguments = std::move(newArguments);
  Apply();
}

void LocalizedText::Say(Label* label, std::string_view key, QueltLoc::Arguments arguments) {
  if (label) label->node().Need<LocalizedText>().SetKey(key, std::move(arguments));
}

void LocalizedText::OnEnable() {
  QueltLoc::Changed().Listen(this, &LocalizedText::Apply);
  // Changes made while this was disabled weren't heard, so the text is brought up to date here.
  Apply();
}

void LocalizedText::OnDisable() { QueltLoc::Changed().Stop(this, &LocalizedText::Apply); }

}  // namespace Quelt::UI
