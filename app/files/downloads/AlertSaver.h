#pragma once
#include <string>

#include "base/PerRun.h"

// One message that the home screen shows, once, when it next opens: the latest.
class AlertSaver {
 public:
  static void setAlertForMainMenu(bool show, std::string message) { Kept() = Alert{show, std::move(message)}; }
  // Returns the waiting message, and forgets it.
  static std::string Take() {
    Alert alert = std::exchange(*Kept(), {});
    return alert.show ? alert.message : "";
  }

 private:
  struct Alert {
    bool show = false;
    std::string message;
  };
  static PerRun<Alert>& Kept() {
    static PerRun<Alert> kept;
    return kept;
  }
};
