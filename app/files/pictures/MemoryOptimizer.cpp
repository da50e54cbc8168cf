/*
 * Makes textures smaller and packs them, in two ways. Pixels straight from a file are resized,
 * halved into ever smaller copies and handed back as an upload. Textures that models already show
 * are drawn smaller on the device, read back, packed on a worker and put in place of what the
 * texture held. These either start at once or wait in a queue, which the runner takes from frame
 * by frame and the drain empties under a time limit. A texture can disappear during a wait, so it
 * is held by Ref and checked again afterwards.
 */
#include "app/files/pictures/MemoryOptimizer.h"

#include <set>

#include "app/files/pictures/ReadBack.h"
#include "app/interface/cover/QueltHitchRecorder.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltSmallWidgets.h"
#include "base/Log.h"
#include "base/Only.h"
#include "base/Text.h"
#include "base/Workers.h"
#include "engine/device/Device.h"
#include "engine/files/PackedPixels.h"
#include "engine/render/Blit.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {

constexpr int Block = 4;  // pixels along each side, which are packed together

// Both sides in the same measure, so that the longer one is at most this.
std::pair<int, int> Within(int longest, int width, int height) {
  // The scale stops at 1, so nothing is enlarged. With longest 2048, 4000 by 3000 is scaled by
  // 0.512 to 2048 by 1536. A very thin picture keeps at least 1 pixel across.
  float scale = std::min(1.0f, static_cast<float>(longest) / static_cast<float>(std::max(width, height)));
  auto side = [scale](int from) {
    return std::max(static_cast<int>(std::nearbyint(scale * static_cast<float>(from))), 1);
  };
  return {side(width), side(height)};
}

bool IsText(const Material& material) {
  const std::string& shader = material.shader().name();
  return shader.find("Distance Field") != std::string::npos || shader.find("GUI/Text") != std::string::npos;
}

bool HoldsNormals(PropertyId property) {
  std::string name = Text::Lower(property.name());
  return name.find("normal") != std::string::npos || name.find("bump") != std::string::npos;
}

// Made smaller in halves, so that nothing is left out.
Own<RenderTarget> Drawn(const Texture& texture, int width, int height) {
  TargetOptions options;
  options.depth = false;
  Own<RenderTarget> last;
  const Texture* from = &texture;
  for (int across = texture.width(), up = texture.height();;) {
    // Each step halves but stops at the wanted size: 5000 by 3000 on its way to 2048 by 1228
    // passes through 2500 by 1500. A texture that has the size already is still drawn once, which
    // gives a target to read back.
    across = std::max(across / 2, width);
    up = std::max(up / 2, height);
    Own<RenderTarget> next = TemporaryTarget(across, up, options);
    Blit(from, *next);
    // last owns the target that from points to, so it is replaced only once next has been drawn
    // from it.
    last = next;
    from = last.Get();
    if (across == width && up == height) return last;
  }
}

}  // namespace

Task<std::shared_ptr<Pixels>> ReadBack(Own<RenderTarget> target) {
  struct Answer {
    TaskSource<> done;
    std::shared_ptr<Pixels> pixels;
  };
  // The callback and the waiting coroutine both hold the answer, so it lasts as long as either
  // needs it. A failed read completes as well, with pixels left null; otherwise the wait would not
  // end.
  auto answer = std::make_shared<Answer>();
  Device::ReadLater(*target, [answer](Pixels& pixels, bool read) {
    if (read) answer->pixels = std::make_shared<Pixels>(std::move(pixels));
    answer->done.Complete();
  });
  co_await answer->done.task();
  co_return answer->pixels;
}

// ---- pictures

std::pair<int, int> MemoryOptimizer::ImageRules::SizeOf(int width, int height) const {
  // The shorter side decides: below WorthPacking a picture keeps its size, even if its longer side
  // exceeds longest.
  if ((!resize && !compress) || std::min(width, height) < TextureUpload::WorthPacking) return {width, height};
  if (resize) std::tie(width, height) = Within(longest, width, height);
  // Cut after scaling, since scaling could undo it: 3000 by 2001 at 2048 becomes 2048 by 1366,
  // then 2048 by 1364. Sides under 4 become 4.
  auto whole = [&](int side) { return compress ? std::max(side / Block * Block, Block) : side; };
  return {whole(width), whole(height)};
}

std::shared_ptr<TextureUpload> MemoryOptimizer::OptimizeImage(const Pixels& picture, ImageRules rules) {
  auto [width, height] = rules.SizeOf(picture.width, picture.height);
  return std::make_shared<TextureUpload>(
      Pixels::Halvings(picture.Resized(width, height)),
      TextureOptions{.format = rules.compress ? TextureFormat::Packed : TextureFormat::Rgba8});
}

std::shared_ptr<TextureUpload> MemoryOptimizer::Thumbnail(const Pixels& picture, int longestSide) {
  auto [width, height] = Within(longestSide, picture.width, picture.height);
  return std::make_shared<TextureUpload>(Pixels::Halvings(picture.Resized(width, height)),
                                         TextureOptions{.format = TextureFormat::Packed});
}

// ---- models

void MemoryOptimizer::CompressModelTextures(const Node* root) {
  if (!root || !OptimizeModelTextures) return;
  std::vector<Own<Material>> materials;
  for (const Renderer* renderer : root->AllBelow<Renderer>())
    materials.insert(materials.end(), renderer->materials.begin(), renderer->materials.end());
  // known takes in textures from both passes, found only those new in the second. A texture that
  // serves as normals anywhere below root is entered first and so left out, and one shared by
  // several materials is found once.
  std::set<const Texture*> known;
  std::vector<Texture*> found;
  for (bool normals : {true, false}) {  // who shows normals counts more than who shows the same as colours
    for (const Own<Material>& material : materials) {
      if (!material || IsText(*material)) continue;
      for (const Shader::Property& property : material->shader().properties()) {
        if (property.kind != Shader::Kind::Texture || property.cube || HoldsNormals(property.id) != normals) continue;
        Texture* texture = material->GetTexture(property.id);
        if (texture && known.insert(texture).second && !normals) found.push_back(texture);
      }
    }
  }
  for (Texture* texture : found) {
    if (texture->format() != TextureFormat::Rgba8 || dynamic_cast<RenderTarget*>(texture) ||
        std::min(texture->width(), texture->height()) < TextureUpload::WorthPacking) {
      continue;
    }
    bool mips = texture->MipCount() > 1;
    auto [width, height] =
        mips ? PackedSize(texture->width(), texture->height(), MaxModelTextureSize)
             : ImageRules{true, true, MaxModelTextureSize}.SizeOf(texture->width(), texture->height());
    PendingTexture pending{Ref<Texture>(texture), width, height, mips};
    if (!DeferCompression()) {
      CompressOne(pending).Forget();
    } else if (std::ranges::find(Later.Get(), pending.Texture, &PendingTexture::Texture) == Later->end()) {
      Later->push_back(pending);
      MemoryOptimizerRunner::Ensure();
    }
  }
}

// ---- what is in use already

bool MemoryOptimizer::DeferCompression() { return DeviceManager::IsDesktop(); }

Task<> MemoryOptimizer::CompressOne(PendingTexture pending) {
  if (!pending.Texture || pending.Texture->format() == TextureFormat::Packed) co_return;
  // Copied now, because the warning below may be written when the texture is gone.
  const std::string name = pending.Texture->name;
  try {
    std::shared_ptr<Pixels> pixels = co_await ReadBack(Drawn(*pending.Texture, pending.Width, pending.Height));
    if (!pending.Texture) co_return;
    if (!pixels) throw std::runtime_error("it can't be read back");
    TextureOptions options = pending.Texture->options();
    options.format = TextureFormat::Packed;
    auto upload = co_await Workers::Run([pixels, options, mips = pending.Mips] {
      std::vector<Pixels> copies;
      if (mips)
        copies = Pixels::Halvings(std::move(*pixels));
      else
        copies.push_back(std::move(*pixels));
      return std::make_shared<TextureUpload>(std::move(copies), options);
    });
    // The texture changes in place, so the materials that hold it need no new pointer. If anything
    // throws before this, it keeps its unpacked content.
    if (pending.Texture) pending.Texture->Become(*upload->Finish());
  } catch (const std::exception& error) {
    Log::Warning("[MemoryOptimizer] Model texture compression skipped for '" + name + "': " + error.what());
  }
}

Task<> MemoryOptimizer::DrainUnderCover(float capSeconds, int frameBudgetMs) {
  const double until = Clock::SinceStart() + capSeconds;
  std::vector<Task<>> begun;
  while (Clock::SinceStart() < until) {
    const double frame = Clock::SinceStart();
    // The budget is checked between starts, so a single long one can overrun it. What isn't begun
    // when the cap is reached stays in Later for the runner.
    while (!Later->empty() && Clock::SinceStart() - frame < frameBudgetMs / 1000.0) {
      PendingTexture next = Later->front();
      Later->pop_front();
      begun.push_back(CompressOne(next));
    }
    std::erase_if(begun, [](const Task<>& one) { return one.Done(); });
    // An empty queue isn't enough: those already begun have to be done as well.
    if (Later->empty() && begun.empty()) break;
    co_await NextFrame();
  }
}

void MemoryOptimizerRunner::Ensure() {
  static Only<MemoryOptimizerRunner> instance;
  if (!instance.Get()) instance = Scenes::Kept().Add("MemoryOptimizerRunner").Add<MemoryOptimizerRunner>();
}

void MemoryOptimizerRunner::OnFrame() {
  // The small addition lets a frame of exactly a thirtieth of a second still count: 0.016 s goes
  // ahead, 0.05 s waits for a later frame.
  constexpr float QuietFrame = 1 / 30.0f + 1e-6f;
  auto& later = MemoryOptimizer::Later.Get();
  if (later.empty() || (*Quelt::UI::QueltBuildTurns::roomLoading)()) return;
  if (Clock::RealDelta() > QuietFrame) return;
  MemoryOptimizer::PendingTexture next = later.front();
  later.pop_front();
  QueltHitchRecorder::Mark("texture compressed after arrival");
  MemoryOptimizer::CompressOne(next).Forget();
}
