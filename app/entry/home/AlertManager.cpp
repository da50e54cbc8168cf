/*
 * Shows the message kept for the home screen, if there is one, when the component starts.
 */
#include "app/entry/home/AlertManager.h"

#include "app/entry/content/AlertSaver.h"
#include "app/interface/messages/QueltPopup.h"

void AlertManager::OnStart() {
  if (std::string message = AlertSaver::Take(); !message.empty()) Quelt::UI::QueltPopup::Notify("", message);
}
