#include "app/worlds/practical/SDK_Chimie_Generateur.h"

#include "app/worlds/practical/BenchThings.h"

void SDK_Chimie_Generateur::invokeItem() {
  Node* made = BenchThings::Make(*node().parent(), item);
  if (!made) return;
  made->name += std::to_string(handedOut_++);
  made->SetPosition(node().world().Point(positionLocalItem));
  linkItem_ = *made;
}

void SDK_Chimie_Generateur::OnFrame() {
  constexpr float Taken = 0.1f;  // metres from where it stood
  if (handedOut_ >= limite) return Rest();
  // Hand out the next one once the last was carried away, or no longer exists.
  if (!linkItem_ || Distance(linkItem_->position(), node().world().Point(positionLocalItem)) > Taken) invokeItem();
}
