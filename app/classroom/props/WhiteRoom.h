#pragma once

// A plain white room that makers place around themselves on open ground, evenly lit and with a way out.
struct WhiteRoom {
  static void Register();
};
