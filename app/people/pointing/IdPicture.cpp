/*
 * Draws chosen things in flat colours into a square target, so that its pixels tell which of them
 * is in front. Once Ready has said yes, each picture takes Begin, then the things to add, then
 * Draw, which gives the list back. The materials outlive the picture and are handed out from the
 * first again in the next one. EntryInto stands apart from this and only calculates.
 */
#include "app/people/pointing/IdPicture.h"

#include "engine/device/RenderTarget.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/graphics/SpriteRenderer.h"

float EntryInto(const Bounds& box, const Ray& ray) {
  if (box.Empty()) return -1;
  // Starting at 0 makes a box around the origin give 0, and one behind it fail at the end. For a
  // box from 2 to 4 straight ahead, in becomes 2 and out 4. The result counts in lengths of the
  // direction.
  float in = 0, out = std::numeric_limits<float>::max();
  for (int axis = 0; axis < 3; ++axis) {
    float from = box.min[axis] - ray.origin[axis], to = box.max[axis] - ray.origin[axis], step = ray.direction[axis];
    // A ray that runs along this pair of sides never crosses them: it is between them all the way
    // or not at all.
    if (step == 0 && (from > 0 || to < 0)) return -1;
    if (step == 0) continue;
    in = std::max(in, std::min(from / step, to / step));
    out = std::min(out, std::max(from / step, to / step));
  }
  return in <= out ? in : -1;
}

Material* IdPicture::Paints::Take(const Color& color, int queue) {
  if (used == all.size()) {
    Own<Material> made = Material::Of("QUELT/Editing/EditPickId");
    if (!made) return nullptr;
    made->SetPass(without, false);
    all.push_back(std::move(made));
  }
  Material& paint = *all[used++];
  if (paint.color() != color) paint.SetColor(color);
  paint.SetQueue(queue);
  return &paint;
}

bool IdPicture::Ready() {
  if (target_) return true;
  // Tries whether the material can be made. Begin counts this paint as free again.
  if (!plain_.Take({}, 0)) return false;
  TargetOptions options;
  options.smooth = false;
  target_ = Make<RenderTarget>(size_, size_, options);
  return true;
}

void IdPicture::Begin(const Camera& camera, const Rect& window) {
  const Rect all = camera.Area();
  Matrix4 crop;
  // Stretches the window over the whole target. In a picture from 0 to 1000, a window 100 wide
  // around 250 gives a factor of 10 and a shift of 5: its middle moves from -0.5 to 0, its right
  // edge from -0.4 to 1.
  crop(0, 0) = all.width / window.width;
  crop(1, 1) = all.height / window.height;
  crop(0, 3) = (all.width + 2 * (all.x - window.center().x)) / window.width;
  crop(1, 3) = (all.height + 2 * (all.y - window.center().y)) / window.height;
  Sight sight;
  sight.Set(camera.ViewMatrix(), crop * camera.ProjectionMatrix());
  sight.camera = const_cast<Camera*>(&camera);  // what has faded away before it hides nothing
  DrawList::Purpose purpose;
  purpose.lights = false;
  list_ = &DrawList::Take();
  list_->Begin(sight, purpose);
  plain_.used = sprites_.used = 0;
  // A paint remembered from the last picture could be handed out again and recoloured while this
  // list uses it.
  last_ = nullptr;
}

const Material& IdPicture::Plain(const Color& color, int queue) {
  if (!last_ || last_->color() != color || last_->queue() != queue) last_ = plain_.Take(color, queue);
  return *last_;
}

void IdPicture::Add(Renderer& renderer, const Color& color, int queue, bool fades) {
  auto* sprite = dynamic_cast<SpriteRenderer*>(&renderer);
  if (sprite && sprite->sprite()) {
    // Its transparent parts are not there. Each keeps its picture until all is drawn.
    Material& paint = *sprites_.Take(color, queue);
    const Own<Texture>& picture = sprite->sprite()->sharedTexture();
    static const PropertyId shown("_MainTex");
    if (paint.GetTexture(shown) != picture.Get()) paint.Set(shown, picture);
    list_->Paint(&paint, fades);
  } else {
    list_->Paint(&Plain(color, queue), fades);
  }
  renderer.List(*list_);
}

void IdPicture::Add(const Box& panel, const Rect& part, const Color& color, int queue) {
  const Vector2 middle = part.center();
  const Matrix4 place = Matrix4::Pose({middle.x, middle.y, 0}, {}, {part.width, part.height, 1});
  list_->AddMesh(*Mesh::Quad(), Plain(color, queue), 0, panel.node().world() * place, 0, nullptr);
}

RenderTarget& IdPicture::Draw() {
  list_->Pack();
  TargetScope scope(*target_);
  // Pixels where nothing is drawn stay at zero, so no thing should be given that colour.
  Device::Clear(Color{0, 0, 0, 0});
  list_->Send();
  std::exchange(list_, nullptr)->Give();
  return *target_;
}
