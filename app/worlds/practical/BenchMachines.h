#pragma once

class ProtocolBoard;
class SDK_Chimie_BecBusen;
class SDK_Chimie_Thermocycleur;

// What stays on the bench and is used there, with a click or, in a headset, by its prompt.
struct BenchMachines {
  static void LightOnUse(SDK_Chimie_BecBusen& burner);
  static void OpenOnUse(SDK_Chimie_Thermocycleur& cycler);
  static void TurnPageOnUse(ProtocolBoard& board);
};
