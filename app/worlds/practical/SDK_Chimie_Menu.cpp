/*
 * Builds the panels of the practical's menu, one window at a time, and passes the learner's choice
 * on to the main component. The main panel leads to the lists of protocols and tutorials, and a
 * choice there closes the window and starts the exercise. While something runs, a panel of options
 * takes their place, with resetting, leaving and, after a finished tutorial, the next one.
 * Whichever panel is opened takes over the single window that the class owns.
 */
#include "app/worlds/practical/SDK_Chimie_Menu.h"

#include "app/interface/panels/ActionCard.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/panels/WayBack.h"
#include "app/worlds/practical/SDK_Chimie_Main.h"

using namespace Quelt::Creator;

// The main component has to sit on the same node as this menu; there is no check.
SDK_Chimie_Main& SDK_Chimie_Menu::Main() const { return *node().Get<SDK_Chimie_Main>(); }

// Has to come first in each page, since AddWayBack and the footer button reach into window_. The
// body it returns belongs to that window and goes with it.
Node& SDK_Chimie_Menu::Panel(std::string name, std::string_view titleKey) {
  constexpr float Width = 480;
  window_ = CreatorUI::MakeModal(std::move(name), titleKey, Width);
  PlayPaper::Under(*window_);
  // Closing the window from its own controls ends in the same method as a choice does, so IsOpen()
  // is right in both cases.
  window_->Closing.Listen(this, &SDK_Chimie_Menu::FermerMenuOption);
  window_->Show(true);
  return *window_->body;
}

// With a line about it, where there is one.
void SDK_Chimie_Menu::Offer(Node& panel, const std::string& key, const char* icon, const Action<>& press) {
  // For "practical.protocols" the line is looked up as "practical.protocols.line"; a key without
  // one gets an empty line.
  const std::string line = key + ".line";
  ActionCard(panel, {.name = key,
                     .icon = icon,
                     .title = QueltLoc::Get(key),
                     .line = QueltLoc::Exists(line) ? QueltLoc::Get(line) : "",
                     .press = press});
}

void SDK_Chimie_Menu::AddWayBack(std::string_view key, void (SDK_Chimie_Menu::*back)()) {
  WayBack::ToPage(*window_, key, {this, back});
}

void SDK_Chimie_Menu::Retour() {
  Node& panel = Panel("Menu_Principal", "practical.title");
  CreatorUI::Hint(panel, "practical.title.line");
  Offer(panel, "practical.protocols", "science", {this, &SDK_Chimie_Menu::Liste_Protocol});
  Offer(panel, "practical.tutorials", "school", {this, &SDK_Chimie_Menu::Liste_Tutoriel});
}

void SDK_Chimie_Menu::Liste_Protocol() {
  Node& panel = Panel("Menu_Protocol", "practical.protocols");
  for (const std::string& name : SDK_Chimie_Main::Protocols()) {
    // The name is part of the text key, as in "practical.protocol.Dilution", so a new protocol
    // needs a text under its exact name.
    Offer(panel, "practical.protocol." + name, "science", {this, [this, name] {
                                                             FermerMenuOption();
                                                             Main().StartProtocol(name);
                                                           }});
  }
  AddWayBack("practical.back", &SDK_Chimie_Menu::Retour);
}

void SDK_Chimie_Menu::Liste_Tutoriel() {
  Node& panel = Panel("Menu_Tutoriel", "practical.tutorials");
  for (const std::string& name : SDK_Chimie_Main::Tutorials()) {
    Offer(panel, "practical.tutorial." + name, "school", {this, [this, name] {
                                                            FermerMenuOption();
                                                            Main().StartTutorial(name);
                                                          }});
  }
  AddWayBack("practical.back", &SDK_Chimie_Menu::Retour);
}

void SDK_Chimie_Menu::OuvrirMenuOption() {
  Node& panel = Panel("Menu_Option", "practical.title");
  Offer(panel, "practical.reset", "restart_alt", {this, [this] {
                                                    FermerMenuOption();
                                                    Main().ResetPos();
                                                  }});
  // Goes through RetourMenuPrincipal rather than Retour, because the bench has to be cleared as
  // well.
  AddWayBack("practical.menu", &SDK_Chimie_Menu::RetourMenuPrincipal);
  // Empty for a protocol, for a tutorial still under way and after the last one, and then there is
  // no button.
  if (const std::string next = Main().NextTutorial(); !next.empty()) {
    CreatorUI::Button(*window_->footer, "practical.next", ButtonVariant::Primary, "arrow_forward",
                      {this, [this, next] {
                         FermerMenuOption();
                         Main().StartTutorial(next);
                       }});
  }
}

void SDK_Chimie_Menu::RetourMenuPrincipal() {
  FermerMenuOption();
  // Clears the bench and then calls Retour() here, which opens the main panel.
  Main().MenuPrincipal();
}

// What opens depends on whether an exercise is running, not on which panel was shown last.
void SDK_Chimie_Menu::Toggle() {
  if (IsOpen())
    FermerMenuOption();
  else if (Main().running().empty())
    Retour();
  else
    OuvrirMenuOption();
}
