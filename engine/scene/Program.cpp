/*
 * Carries a run from its start-up hooks to the last save. Hooks of the moments 0 to 3 run before
 * the first scene is asked for, those of moment 4 after Scenes::Advance.
 */
#include "engine/scene/Program.h"

#include "base/PerRun.h"
#include "base/Workers.h"
#include "base/data/Settings.h"
#include "engine/scene/Application.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Scene.h"

void Start::Run(size_t moment) {
  for (Hook hook : hooks_[moment]) {
    try {
      hook();
    } catch (...) {
      // A hook that throws is logged, and the next ones still run.
      LogEscaped("A start-up hook", std::current_exception());
    }
  }
}

Program::Program(void (*hookUp)(Start&), const std::string& firstScene) {
  Start start;
  if (hookUp) hookUp(start);
  for (size_t moment = 0; moment < 4; ++moment) start.Run(moment);
  Loop::Now().scenes.Listen(Action<>(&Scenes::Advance));
  Application::Now().left.Listen(Action<>([] { Settings::Save(); }));
  if (!firstScene.empty()) Scenes::Load(firstScene);
  Scenes::Advance();
  start.Run(4);
}

Program::~Program() {
  Application::Now().ending();
  Scenes::EndAll();
  RunningTask::EndAll();
  Workers::Finish();
  // Nodes that finish are buried, so this follows the end of the scenes.
  Graveyard::Sweep();
  Settings::Save();
  PerRunState::EndRun();
}

void Program::Frame(double realDelta) { Loop::Frame(realDelta); }
