#pragma once

class SDK_Chimie_Protocol;

// Puts everything that a protocol asks for onto the bench, each thing in its place.
struct BenchLayout {
  static void Build(SDK_Chimie_Protocol& protocol);
};
