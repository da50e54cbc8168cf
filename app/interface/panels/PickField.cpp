/*
 * Dresses a small secondary button up as a field: words at the left, an arrow at the right.
 */
#include "app/interface/panels/PickField.h"

#include "app/interface/widgets/QueltButtonGround.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

QueltButton& PickField::Build(Node& parent, std::string_view words) {
  QueltButton& button = CreatorUI::Button(parent, "", ButtonVariant::Secondary, "", {}, ControlSize::Small);
  button.node().name = "PickField";
  Factory::FillWidth(button);
  Factory::Size(button, -1, 38);
  button.node().Get<RowLayout>()->SetPadding({14, 14, 0, 0});
  // The button was built with an empty key, since these words are shown as they come.
  button.label->SetText(words);
  button.label->SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Left, AlignY::Middle);
  // The label takes the free width, yet may shrink to 10, where the ellipsis sets in.
  Factory::Size(*button.label, -1, -1, 1).SetMinWidth(10);
  auto& letters = *button.label->node().Get<UI::QueltThemedText>();
  letters.role = TextRole::BodySmall;
  letters.keepAuthoredSize = false;
  // Comes last, to put the role and size set above into effect.
  letters.Apply();
  UI::QueltButtonGround::Set(button, UI::QueltButtonGround::Kind::Field);
  CreatorUI::Icon(button, "expand_more", 20, ColorRole::TextMuted);
  return button;
}

}  // namespace Quelt::Creator
