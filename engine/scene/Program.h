#pragma once
#include <string>
#include <vector>

#include "base/Action.h"

// The functions that a folder hooks up at each of the five moments of starting. Hooks of one moment have no order.
class Start {
 public:
  using Hook = void (*)();
  void Reset(Hook hook) { hooks_[0].push_back(hook); }   // static state
  void Loaded(Hook hook) { hooks_[1].push_back(hook); }  // the code is there, nothing else is
  void BeforeSplash(Hook hook) { hooks_[2].push_back(hook); }
  void BeforeFirstScene(Hook hook) { hooks_[3].push_back(hook); }  // registrations; hears the first scene load
  void AfterFirstScene(Hook hook) { hooks_[4].push_back(hook); }   // services and panels

 private:
  friend class Program;
  void Run(size_t moment);
  std::vector<Hook> hooks_[5];
};

// One run of the program, from its start to its end. Static state is `PerRun` and goes with it.
class Program {
 public:
  Program(void (*hookUp)(Start&), const std::string& firstScene);
  Program(const Program&) = delete;
  ~Program();
  void Frame(double realDelta);
};
