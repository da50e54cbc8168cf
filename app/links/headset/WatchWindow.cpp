/*
 * Shows pictures in an SDL window that is made for the first one and closed by an empty one. The
 * texture is made anew only when the picture size changes. Closed also empties SDL's event queue,
 * so it should be called regularly while the window is open.
 */
#include "app/links/headset/WatchWindow.h"

#include <SDL.h>

#include "headsets/pictures/VideoDecoder.h"

struct WatchWindow::Parts {
  SDL_Window* window = nullptr;
  SDL_Renderer* renderer = nullptr;
  SDL_Texture* texture = nullptr;
  int width = 0, height = 0;
  bool none = false;  // there is no display

  void Close() {
    // What was made last goes first. Each pointer is nulled, so closing twice does no harm.
    if (texture) SDL_DestroyTexture(std::exchange(texture, nullptr));
    if (renderer) SDL_DestroyRenderer(std::exchange(renderer, nullptr));
    if (window) SDL_DestroyWindow(std::exchange(window, nullptr));
    width = height = 0;
  }
  bool Open(int pixelsWide, int pixelsHigh) {
    if (none) return false;
    if (!window) {
      none = SDL_InitSubSystem(SDL_INIT_VIDEO) != 0 ||
             SDL_CreateWindowAndRenderer(pixelsWide, pixelsHigh, SDL_WINDOW_RESIZABLE, &window, &renderer) != 0;
      // Remembered for good: later pictures are dropped without another try.
      if (none) return false;
    }
    if (width == pixelsWide && height == pixelsHigh) return true;
    width = pixelsWide;
    height = pixelsHigh;
    if (texture) SDL_DestroyTexture(texture);
    texture = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_RGBA32, SDL_TEXTUREACCESS_STREAMING, width, height);
    // Lets SDL scale the picture to a resized window and keep its proportions.
    SDL_RenderSetLogicalSize(renderer, width, height);
    return texture != nullptr;
  }
};

WatchWindow::WatchWindow() : parts_(std::make_unique<Parts>()) {}
WatchWindow::~WatchWindow() { parts_->Close(); }

void WatchWindow::Show(const Quelt::HeadsetHub::VideoPicture& picture, const std::string& title) {
  if (picture.rgba.empty()) return parts_->Close();
  if (!parts_->Open(picture.width, picture.height)) return;
  SDL_SetWindowTitle(parts_->window, title.c_str());
  // The last argument is bytes per row, at four a pixel: 3840 for a width of 960.
  SDL_UpdateTexture(parts_->texture, nullptr, picture.rgba.data(), picture.width * 4);
  SDL_RenderClear(parts_->renderer);
  SDL_RenderCopy(parts_->renderer, parts_->texture, nullptr, nullptr);
  SDL_RenderPresent(parts_->renderer);
}

bool WatchWindow::Closed() {
  SDL_Event event;
  bool closed = false;
  while (parts_->window && SDL_PollEvent(&event)) {
    const bool ours = event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_CLOSE;
    closed = closed || ours || event.type == SDL_QUIT;
  }
  return closed;
}
