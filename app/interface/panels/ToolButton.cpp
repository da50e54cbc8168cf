/*
 * Makes the buttons that panels share, each on top of what CreatorUI builds, and turns a finished
 * button into a row of a list. What differs between phones and other devices is decided once,
 * while a button is made.
 */
#include "app/interface/panels/ToolButton.h"

#include "app/interface/kit/KeyLine.h"
#include "app/interface/screen/DeviceManager.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

QueltButton& ToolButton(Node& parent, std::string name, std::string_view icon, std::string_view tipKey,
                        const Action<>& press) {
  constexpr float ForFingers = 55;
  QueltButton& button = CreatorUI::IconButton(parent, std::move(name), icon, tipKey, press, ControlSize::Medium,
                                              ButtonVariant::Secondary);
  // Comes after the button has its medium size, which 55 by 55 then replaces.
  if (DeviceManager::IsMobile()) Factory::Size(button, ForFingers, ForFingers);
  Image& edge = Factory::Outline(button, "Outline", ColorRole::Border, 10);
  edge.node().Get<UI::QueltThemedImage>()->SetEnabled(false);  // the button paints its edge
  CreatorUI::Loose(edge);
  button.outline = edge;
  // The outline was added after the button had been styled, so it is styled once more, now with
  // the edge it has to paint.
  button.Restyle();
  return button;
}

QueltButton& KeyButton(Node& parent, std::string_view textKey, std::string_view icon, std::string_view key,
                       const Action<>& press) {
  QueltButton& button = CreatorUI::Button(parent, textKey, ButtonVariant::Secondary, icon, press);
  // An empty key is allowed and gives a plain button with its words and icon.
  if (!key.empty() && !DeviceManager::IsMobile()) UI::KeyLine::Key(button, key);
  return button;
}

void LeftAligned(QueltButton& button, const std::string& words) {
  Factory::FillWidth(button);
  // Not each button needs to have a row inside; without one, the label's own alignment below still
  // puts the words at the left.
  if (auto* row = button.node().Get<RowLayout>()) row->SetAlign(Align::MiddleLeft);
  button.label->SetTags(false).SetText(words).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  button.label->SetAlign(AlignX::Left, AlignY::Middle);
}

}  // namespace Quelt::Creator
