#pragma once
#include <string>

// The machine that the program runs on, for those who choose how much it is asked to do.
struct Machine {
  std::string chip, model;             // of the graphics, and of the whole; empty if unknown
  int memory = 8192, videoMemory = 0;  // MB; 0 if unknown
  int cores = 4;
  bool mobile = false, apple = false;

  // Without a window nothing has to be quick, and tests and pictures get the same everywhere: a plain computer.
  static const Machine& Here();
  static void Pretend(Machine machine);  // for tests, until the run ends
};
