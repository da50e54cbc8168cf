/*
 * Puts a word under a button's icon, shrunk to the width of the button, or leaves the button as it
 * was if the letters would get too small.
 */
#include "app/room/RailWord.h"

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

void RailWord::Add(QueltButton& button, std::string_view key) {
  constexpr float Height = 52, Least = 9, Line = 16, Width = 54;
  if (key.empty() || QueltPhoneSize::IsPhone()) return;
  const float letters = DeviceManager::IsMobile() ? 10.5f : 12;  // there, all of the rail is larger
  Label& word = Factory::Text(button, "Word", TextRole::Caption, key, "", Align::MiddleCenter);
  auto& themed = *word.node().Get<QueltThemedText>();
  themed.keepAuthoredSize = true;
  themed.manageColor = false;  // the button paints it
  word.SetSize(letters).SetWrap(false);
  // Measured at full size first: at 12, a word 64 wide gets 12 * 54 / 64 = 10.125, while one 80
  // wide would get 8.1 and is dropped before the button knows of it.
  const float fits = letters * std::min(Width / word.Preferred().x, 1.0f);
  if (fits < Least) return DestroyNow(word.node());
  word.SetSize(fits);
  word.box().SetAnchors({0, 0}, {1, 0}).SetPivot({0.5f, 0}).SetOffsetMin({-4, 4}).SetOffsetMax({4, 4 + Line});
  button.label = word;
  button.Restyle();
  Factory::Size(button, -1, Height);
  button.icon->box().Fill(0, Line, 0, 0);
  if (button.iconImage) button.iconImage->box().SetAnchoredPosition({0, Line / 2});
}

}  // namespace Quelt::UI
