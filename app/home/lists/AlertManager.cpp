/*
 * Takes the message that AlertSaver holds and shows it, if there is one.
 */
#include "app/home/lists/AlertManager.h"

#include "app/files/downloads/AlertSaver.h"
#include "app/interface/questions/QueltPopup.h"

void AlertManager::OnStart() {
  if (std::string message = AlertSaver::Take(); !message.empty()) Quelt::UI::QueltPopup::Notify("", message);
}
