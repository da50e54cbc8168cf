#include <thread>

#include "app/making/saving/SceneSaver.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/OwnSpace.h"

// From the wish to the last answer, in a program that draws sixty times a second.
MEASURE("scene.save, 1,000 changed elements", "s") {
  constexpr int Many = 1000;
  OwnSpace space(OwnSpace::Texts(Many));
  if (!space.Enter()) return -1;
  for (RuntimeMadeObject* element : *RuntimeMadeObject::All) element->Tell("UpdateTextMessage", std::string("After"));
  space.Until([] { return false; }, 1);
  auto begun = std::chrono::steady_clock::now(), next = begun;
  Task<bool> saving = SceneSaver::Instance->SaveNow();
  while (!saving.Done()) {
    next += std::chrono::microseconds(16667);
    space.stage.Frame();
    std::this_thread::sleep_until(next);
  }
  const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - begun).count();
  const TP saved = space.Saved();
  return saving.Result() && std::ranges::count(saved.Textes, std::string("After"), &TPTexte::Text) == Many ? seconds
                                                                                                           : -1;
}
