/*
 * Stands a wearer before the lounge's mirror, times the same frame with the mirror and without it,
 * and returns the difference.
 */
#include "app/home/lounge/QueltLounge.h"
#include "app/home/lounge/QueltLoungeAvatar.h"
#include "app/home/lounge/QueltLoungeContent.h"
#include "app/home/lounge/QueltLoungeMirror.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Wearer.h"

// What the mirror adds to each frame of who stands before it and sees themselves.
MEASURE("lounge.mirror", "ms", Alone) {
  Wearer mila;
  QueltGraphicsTier::Set(QueltGraphicsTier::Low);
  QueltLounge::Create(mila.Rig());
  // The lines below use the instance and its content without asking again, so they rely on this
  // wait.
  if (!mila.Until([] { return QueltLounge::IsShown() && QueltLounge::Instance->Avatar(); })) return -1;
  mila.Rig().PutAt(Vector3{1.3f, 0, -1.9f} - Up * QueltLounge::Below, 116);
  mila.headset.ShowEyes(640, 640);
  mila.Run(2);
  auto& mirror = *QueltLounge::Instance->Content()->node().Below<QueltLoungeMirror>();
  const auto frame = [&] {
    return Quickest(40, [&] {
      mila.stage.Frame();
      Device::Read(*mila.headset.picture(1));  // it is drawn by then
    });
  };
  const double with = frame();
  mirror.SetEnabled(false);
  // Only the mirror has changed since the other reading, so the rest of the frame cancels out.
  const double without = frame();
  mila.headset.ShowEyes(0, 0);
  return (with - without) * 1000;
}
