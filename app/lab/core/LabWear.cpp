/*
 * Keeps what a player wears as a string of letters in their player info, so reading is a search
 * for one letter and writing replaces the whole string. Set writes for the local player alone;
 * Ready and Blocks add the lab's rules to that.
 */
#include "app/lab/core/LabWear.h"

#include "app/interface/notices/PlayNotice.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabScene.h"
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Interactables {

using Net = Creator::QueltCreatorNet;
using UI::PlayNotice, UI::ToastKind;

std::string LabWear::Of(Player player) { return std::string(Net::Info(player ? player : Net::Me(), Key)); }

bool LabWear::Wears(char letter, Player player) {
  return Net::Info(player ? player : Net::Me(), Key).find(letter) != std::string_view::npos;
}

void LabWear::Set(char letter, bool on) {
  std::string worn = Of();
  // Setting a letter to the state it already has writes nothing, raises no event and shows no
  // notice.
  if (on == (worn.find(letter) != std::string::npos)) return;
  if (on)
    worn += letter;
  else
    std::erase(worn, letter);
  Net::SetInfo(Net::Me(), Key, worn);
  (*Changed)(Net::Me(), letter, on);
  PlayNotice::ShowKey(std::string(on ? "lab.wear.on." : "lab.wear.off.") + letter, ToastKind::Success);
}

bool LabWear::Ready(char letter, Player player) {
  if (letter == Goggles && !LabScene::Settings().goggles) return true;
  const bool me = !player || player == Net::Me();
  // Owner() is asked only about the local player; for anybody else their letters decide.
  return (me && LabEdit::Owner()) || Wears(letter, player);
}

bool LabWear::Blocks(bool corrosive) {
  if (!corrosive || Ready(Goggles)) return false;
  PlayNotice::ShowKey("lab.toast.goggles", ToastKind::Warning);
  return true;
}

}  // namespace Quelt::Interactables
