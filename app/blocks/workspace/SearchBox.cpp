/*
 * Builds the round search field from the common form field by hiding its label and rounding its
 * corners.
 */
#include "app/blocks/workspace/SearchBox.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltSprites.h"
#include "engine/interface/graphics/Image.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

TextField& SearchBox::Make(Node& parent, std::string name, std::string_view hintKey) {
  constexpr char32_t Glass = 0xE8B6;
  QueltFieldRefs field = Factory::Field(parent, std::move(name), "", hintKey, false, Glass);
  field.root.node().Child("Label")->SetActive(false);
  // Half of the height 44 gives a radius of 22, so the ends are half circles.
  Factory::Size(field.input, -1, Height);
  Factory::Size(field.root, -1, Height, 1);
  constexpr int Round = static_cast<int>(Height / 2);
  field.input.node().Get<Image>()->SetSprite(QueltSprites::Rounded(Round));
  if (field.field.outline) field.field.outline->SetSprite(QueltSprites::RoundedOutline(Round, 1));
  field.input.limit = 40;
  return field.input;
}

// Layouts must place the parent, since the text field is only the inner part.
Box& SearchBox::BoxOf(TextField& field) { return field.node().parent()->Need<Box>(); }
