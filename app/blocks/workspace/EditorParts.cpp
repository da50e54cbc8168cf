/*
 * Builds the search field that the editor's panels share: a framed field without its label, with a
 * small button in its row that empties it.
 */
#include "app/blocks/workspace/EditorParts.h"

#include "app/interface/focus/QueltField.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/interface/controls/Searches.h"
#include "engine/interface/graphics/Image.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

float EditorParts::PressHeight() { return DeviceManager::IsMobile() ? 55 : 44; }

TextField& EditorParts::Search(Node& parent, std::string name, std::string_view hintKey) {
  constexpr char32_t Glass = 0xE8B6;
  QueltFieldRefs field = Factory::Field(parent, std::move(name), "", hintKey, false, Glass);
  field.root.node().Child("Label")->SetActive(false);
  Factory::Size(field.input, -1, SearchHeight);
  Factory::Size(field.root, -1, SearchHeight, 1);
  field.input.limit = 40;
  field.input.node().Add<Searches>();
  TextField& input = field.input;
  QueltButton& clear = Quelt::Creator::CreatorUI::IconButton(
      *input.node().Child("Row"), "Clear", "close", "flow.clearSearch.tip", {&input, [&input] { input.SetText(""); }},
      ControlSize::Small, ButtonVariant::Ghost);
  Factory::Size(clear, 30, 30, 0);
  clear.node().SetActive(false);
  // The button shows only while something is typed. Clearing goes through SetText, so the same
  // listener can hide it again.
  input.changed.Listen(Action<const std::string&>(
      &clear, [&clear](const std::string& typed) { clear.node().SetActive(!typed.empty()); }));
  return input;
}

// Search returns the inner input, while layouts place the frame around it, so callers who size or
// move the field need its parent's box.
Box& EditorParts::BoxOf(TextField& field) { return field.node().parent()->Need<Box>(); }
