/*
 * Once a frame, after the others have moved, decides whether one's own body is to be hidden, and
 * keeps an OwnBodyHide alive for just that long.
 */
#include "app/making/editing/OwnBodyAside.h"

#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"

using Quelt::Editing::EditCameraMode;

bool OwnBodyAside::InTheWay() {
  const Camera* view = QueltEditPresenter::IsEditing() ? QueltViewer::Camera() : nullptr;
  const PlayerNetworkSetup* person = PlayerNetworkSetup::Instance.Get();
  return view && person && !view->flat && QueltEditPresenter::Instance->CameraDriver().Mode() == EditCameraMode::Fly &&
         Distance(view->node().position(), person->node().position()) < Near;
}

void OwnBodyAside::OnLateFrame() {
  const PlayerNetworkSetup* person = PlayerNetworkSetup::Instance.Get();
  Node* wanted = InTheWay() ? person->model() : nullptr;
  // `hidden_` turns null by itself when the model is destroyed, and would then equal a null
  // `wanted`. The second test notices that the hide is still there and lets it be ended.
  if (hidden_ == wanted && (hidden_ || !*body_)) return;
  hidden_ = Ref<Node>(wanted);
  body_->reset();
  if (wanted) body_->emplace();
}
