#include "app/worlds/SDK_PlayerSetup.h"

#include "app/people/moving/PlayerMovement.h"

// Once, as soon as who plays here has a body.
void SDK_PlayerSetup::OnFrame() {
  PlayerMovement* person = PlayerMovement::Instance();
  if (!person) return;
  person->walkSpeed = PcPlayerSpeed;
  person->runSpeed = PcPlayerShiftSpeed;
  person->jumpHeight = jumpFroce;
  person->gravity = -gravityForce;
  Rest();
}
