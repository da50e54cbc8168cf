#pragma once

namespace Quelt::Creator {

// The share to give to `LitStage::Paint`, so that the floor with its skirting board is so high on a plate of this
// height.
float LitFloor(float plate, float radius, float high);

}  // namespace Quelt::Creator
