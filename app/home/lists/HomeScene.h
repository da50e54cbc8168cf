#pragma once
class Scene;

// The scene that people see after signing in: their spaces, and the ready-made ones.
void BuildHomeScene(Scene& scene);
