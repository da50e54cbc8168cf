/*
 * Keeps each comfort choice as a whole number in the device's settings, and turns any stored angle
 * other than 30 into 45.
 */
#include "app/people/headset/QueltComfort.h"

#include "base/data/Settings.h"

float QueltComfort::SnapAngle() { return Settings::Int(SnapKey, 45) == 30 ? 30 : 45; }
void QueltComfort::SetSnapAngle(float degrees) { Settings::SetInt(SnapKey, degrees <= 30 ? 30 : 45); }
bool QueltComfort::Is(const char* key, bool usual) { return Settings::Int(key, usual ? 1 : 0) == 1; }
void QueltComfort::Set(const char* key, bool on) { Settings::SetInt(key, on ? 1 : 0); }
