#pragma once
#include "engine/device/RenderTarget.h"
#include "engine/render/Material.h"

// Copies a texture over the whole of a target, or draws a material there, with the texture as its main one.
// `placed` moves and stretches the copy, whose corners are at 1 and -1.
void Blit(const Texture* from, RenderTarget& to, const Material* material = nullptr, int pass = 0,
          const Matrix4& placed = {});

// Targets for a moment: taken from a pool, given back when the last owner lets go.
Own<RenderTarget> TemporaryTarget(int width, int height, const TargetOptions& options = {});
