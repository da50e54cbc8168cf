/*
 * Builds and repaints a small sign with an icon and a few words on a plate that can be pressed.
 * Build makes the plate with its edge, row and button, then adds the component that holds the icon
 * and the words. The longer Say sets picture, words and colour together; the one for a SavedMark
 * looks these up in a table and also decides whether the plate can be pressed.
 */
#include "app/interface/panels/StudioChip.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltIconSprites.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr Padding ChipInside{10, 12, 0, 0};

struct SavedLook {
  std::string_view icon, key;
  ColorRole role;
};
// The mark itself is the index, so the rows have to stand in the order of Studio::SavedMark: value
// 0 shows "check" in the colour of success. A new mark needs its row at the same place.
constexpr SavedLook SavedLooks[] = {{"check", "studio.saved", ColorRole::Success},
                                    {"sync", "studio.saving", ColorRole::TextSecondary},
                                    {"cloud_off", "studio.keptHere", ColorRole::Warning},
                                    {"content_copy", "studio.copy", ColorRole::Warning},
                                    {"error", "studio.notSaved", ColorRole::Danger}};

}  // namespace

StudioChip& StudioChip::Build(Node& parent, std::string name, Action<> press) {
  Image& plate = Factory::Panel(parent, std::move(name), ColorRole::SurfaceSunken, 8);
  CreatorUI::Loose(Factory::Outline(plate, "Edge", ColorRole::Border, 8));
  Factory::Row(plate, 6, ChipInside);
  Factory::Size(plate, -1, 32);
  plate.node().Add<::Button>([](::Button& button) { button.tinted = false; }).clicked.Listen(std::move(press));
  StudioChip& chip = plate.node().Add<StudioChip>();
  // This icon and the empty words just hold the places until one of the two Say methods fills
  // them.
  chip.icon = CreatorUI::Icon(plate, "check", 18);
  Factory::Size(*chip.icon, 18, 18);
  chip.words = CreatorUI::Words(plate, "", TextRole::BodySmall).SetWrap(false);
  return chip;
}

void StudioChip::LetPress(bool can) {
  node().Get<::Button>()->SetEnabled(can);
  node().Get<Image>()->SetEnabled(can);
  // Finds the outline by the name that Build gave it, so the two have to change together.
  node().Child("Edge")->SetActive(can);
  node().Get<RowLayout>()->SetPadding(can ? ChipInside : Padding{});
}

// Leaves the plate as it is: whoever calls this one directly also has to call LetPress when that
// should change.
void StudioChip::Say(std::string_view picture, std::string_view key, ColorRole role,
                     const QueltLoc::Arguments& arguments) {
  UI::QueltIconSprites::Set(icon.Get(), picture);
  icon->SetColor(CreatorUI::C(role));
  UI::LocalizedText::Say(words.Get(), key, arguments);
  CreatorUI::Tone(*words, role);
}

void StudioChip::Say(Studio::SavedMark mark) {
  const SavedLook& look = SavedLooks[mark];
  Say(look.icon, look.key, look.role);
  LetPress(mark == Studio::NotSaved);
}

}  // namespace Quelt::Creator
