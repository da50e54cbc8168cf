#pragma once

class SDK_Chimie_Protocol;
struct ProtocolFile;

// Puts everything that a protocol asks for onto the bench, each thing in its place.
struct BenchLayout {
  static void Build(SDK_Chimie_Protocol& protocol);
  // What stands on racks and machines, in today's language: `other` is the protocol in that one.
  static void Translate(SDK_Chimie_Protocol& protocol, const ProtocolFile& other);
};
