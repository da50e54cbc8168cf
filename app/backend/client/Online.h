#pragma once
#include <filesystem>

#include "rooms/web/Web.h"

// The program's own way into the network, and who plays its backend. The place is said before the program starts.
class Online {
 public:
  struct Place {
    std::string address;                // "https://127.0.0.1:44343"
    std::filesystem::path certificate;  // the only one to trust there; empty: those of the system
    bool here = false;                  // on this machine: to fetch something costs nobody anything
  };
  static void Use(Place place);
  static const Place& Backend();
  static Web& Way();  // of this run
};
