#pragma once
#include <string>
#include <vector>

#include "base/data/Json.h"

// A tool as agents see it, and how the service goes about it.
struct AgentTool {
  enum class Does {
    Look,     // asks the person's program
    Picture,  // the same, and not too often
    Pages,    // the same, with what is saved
    Read,     // reads what is saved
    Change,   // writes it, and tells the rooms
    Import,   // the program loads something for the library
    Person,   // asks the person first
    Wait      // for an earlier call
  };
  const char* name;
  Does does;
  const char *words, *members;  // the latter: what it takes, as JSON
  bool anywhere = false;        // serves the person at home too, or in a scene that she only visits

  static const AgentTool* Find(const std::string& name);
  static Json List();  // as the protocol of agents wants it
};
