#pragma once
class Camera;

// From now on who plays here sees through this camera.
void ViewThrough(Camera* camera);
