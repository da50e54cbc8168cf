/*
 * Registers BuildPlayer as the "PC/Player" template on loading, and leaves the calls to Boot,
 * Listen and Apply until after the first scene.
 */
#include "app/people/Start.h"

#include "app/people/arrival/QueltMaterialize.h"
#include "app/people/players/PlayerTemplate.h"
#include "app/people/players/QueltPlayerPassThrough.h"
#include "app/people/voice/QueltMicrophone.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

void StartPeople(Start& start) {
  start.Loaded([] { Templates::Add("PC/Player", BuildPlayer); });
  start.AfterFirstScene(QueltPlayerPassThrough::Boot);
  start.AfterFirstScene(QueltMaterialize::Listen);
  start.AfterFirstScene(Quelt::UI::QueltMicrophone::Apply);
}
