#pragma once

// Gives each eye of who wears a headset its picture, once a frame, where the headset wants any. The window then shows
// what the left one sees.
namespace HeadsetEyes {

void Begin();  // at the start of the program: joins the frame

}  // namespace HeadsetEyes
