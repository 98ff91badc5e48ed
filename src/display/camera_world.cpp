#include "display/camera_world.h"

CameraWorld cameraWorld;
