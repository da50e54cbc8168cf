/*
 * Shows a sprite as a flat rectangle of two triangles. SetSprite builds the mesh, Dress puts
 * colour and texture on a material, and List hands both over for drawing. The pivot is read in
 * SetSprite alone, so a later change of it doesn't reach the mesh.
 */
#include "engine/interface/graphics/SpriteRenderer.h"

#include "engine/device/Texture.h"
#include "engine/render/DrawList.h"

void SpriteRenderer::SetSprite(const Own<Sprite>& sprite) {
  if (sprite_ == sprite) return;
  sprite_ = sprite;
  if (!sprite) return SetMesh(nullptr);
  auto mesh = Make<Mesh>(sprite->name);
  Vector2 size = sprite->size() / sprite->pixelsPerUnit;
  Rect part = sprite->Part({0, 0, sprite->size().x, sprite->size().y});
  std::vector<Vector2> places;
  for (Vector2 corner : {Vector2{0, 0}, Vector2{0, 1}, Vector2{1, 1}, Vector2{1, 0}}) {
    // 200 pixels at 100 per unit are 2 wide: with the pivot at 0.5, x goes from -1 to 1.
    mesh->positions.push_back({(corner.x - sprite->pivot.x) * size.x, (corner.y - sprite->pivot.y) * size.y, 0});
    mesh->normals.push_back({0, 0, -1});
    places.push_back({part.x + corner.x * part.width, part.y + corner.y * part.height});
  }
  mesh->uv[0] = places;
  mesh->SetTriangles({0, 1, 2, 0, 2, 3});
  mesh->Changed();
  SetMesh(mesh);
  Dress();
}

void SpriteRenderer::SetColor(const Color& color) {
  if (color_ == color) return;
  color_ = color;
  Dress();
}

// Each has a material of its own, which copies of it don't share either.
void SpriteRenderer::Dress() {
  auto worn = material() ? material()->Copy() : Material::Of("Sprites/Default");
  if (!worn) return;
  worn->SetColor(color_);
  worn->SetPicture(sprite_ ? sprite_->sharedTexture() : nullptr);
  SetMaterial(worn);
}

void SpriteRenderer::List(DrawList& list) {
  // Sprites of shapes and icons have no texture and aren't listed. SetSprite(nullptr) takes the
  // mesh away, so the mesh is tested before sprite_ is used.
  if (mesh() && material() && sprite_->texture()) list.Add(*this, *mesh(), *material(), 0);
}
