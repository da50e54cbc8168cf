#include "app/worlds/practical/SDK_Chimie_Menu.h"

#include "app/interface/panels/CreatorUI.h"
#include "app/worlds/practical/SDK_Chimie_Main.h"

using namespace Quelt::Creator;

SDK_Chimie_Main& SDK_Chimie_Menu::Main() const { return *node().Get<SDK_Chimie_Main>(); }

Node& SDK_Chimie_Menu::Panel(std::string name, std::string_view titleKey) {
  constexpr float Width = 480;
  window_ = CreatorUI::MakeModal(std::move(name), titleKey, Width);
  window_->Closing.Listen(this, &SDK_Chimie_Menu::FermerMenuOption);
  window_->Show(true);
  return *window_->body;
}

void SDK_Chimie_Menu::Add(Node& panel, std::string_view key, std::string_view icon, const Action<>& press,
                          bool primary) {
  QueltButton& button = CreatorUI::Button(panel, key, primary ? ButtonVariant::Primary : ButtonVariant::Secondary, icon,
                                          press, ControlSize::Large);
  Quelt::UI::QueltUIFactory::FillWidth(button);
}

void SDK_Chimie_Menu::Retour() {
  Node& panel = Panel("Menu_Principal", "practical.title");
  CreatorUI::Hint(panel, "practical.title.line");
  Add(panel, "practical.protocols", "science", {this, &SDK_Chimie_Menu::Liste_Protocol}, true);
  Add(panel, "practical.tutorials", "school", {this, &SDK_Chimie_Menu::Liste_Tutoriel});
}

void SDK_Chimie_Menu::Liste_Protocol() {
  Node& panel = Panel("Menu_Protocol", "practical.protocols");
  for (const std::string& name : SDK_Chimie_Main::Protocols()) {
    Box& protocol = CreatorUI::Column(panel, name, 4);
    Add(protocol.node(), "practical.protocol." + name, "science", {this, [this, name] {
                                                                     FermerMenuOption();
                                                                     Main().StartProtocol(name);
                                                                   }});
    CreatorUI::Hint(protocol, "practical.protocol." + name + ".line");
  }
  Add(panel, "practical.back", "arrow_back", {this, &SDK_Chimie_Menu::Retour});
}

void SDK_Chimie_Menu::Liste_Tutoriel() {
  Node& panel = Panel("Menu_Tutoriel", "practical.tutorials");
  for (const std::string& name : SDK_Chimie_Main::Tutorials()) {
    Add(panel, "practical.tutorial." + name, "school", {this, [this, name] {
                                                          FermerMenuOption();
                                                          Main().StartTutorial(name);
                                                        }});
  }
  Add(panel, "practical.back", "arrow_back", {this, &SDK_Chimie_Menu::Retour});
}

void SDK_Chimie_Menu::OuvrirMenuOption() {
  Node& panel = Panel("Menu_Option", "practical.title");
  if (const std::string next = Main().NextTutorial(); !next.empty()) {
    Add(panel, "practical.next", "arrow_forward",
        {this,
         [this, next] {
           FermerMenuOption();
           Main().StartTutorial(next);
         }},
        true);
  }
  Add(panel, "practical.reset", "restart_alt", {this, [this] {
                                                  FermerMenuOption();
                                                  Main().ResetPos();
                                                }});
  CreatorUI::Hint(panel, "practical.reset.line");
  Add(panel, "practical.menu", "arrow_back", {this, &SDK_Chimie_Menu::RetourMenuPrincipal});
}

void SDK_Chimie_Menu::RetourMenuPrincipal() {
  FermerMenuOption();
  Main().MenuPrincipal();
}

void SDK_Chimie_Menu::Toggle() {
  if (IsOpen())
    FermerMenuOption();
  else if (Main().running().empty())
    Retour();
  else
    OuvrirMenuOption();
}
