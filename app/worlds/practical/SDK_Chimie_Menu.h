#pragma once
#include "app/interface/panels/CreatorModal.h"

class SDK_Chimie_Main;

// The window of the practical: what one can do there, and once something runs, how to go on from it.
class SDK_Chimie_Menu final : public Component {
 public:
  void Retour();  // the main panel
  void Liste_Protocol();
  void Liste_Tutoriel();
  void OuvrirMenuOption();  // while something runs
  void FermerMenuOption() { window_ = nullptr; }
  void RetourMenuPrincipal();
  void Toggle();  // from the bar of tools
  bool IsOpen() const { return window_ && window_->IsShown(); }

 private:
  Node& Panel(std::string name, std::string_view titleKey);
  void Offer(Node& panel, const std::string& key, const char* icon, const Action<>& press);
  void AddWayBack(std::string_view key, void (SDK_Chimie_Menu::*back)());
  SDK_Chimie_Main& Main() const;
  Own<Quelt::Creator::CreatorModal> window_;
};
