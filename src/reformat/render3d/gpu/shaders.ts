/** The ray caster: one parallel ray a pixel. Rays run in texture coordinates, their parameter in millimetres. */
import { MOST_RAY_SAMPLES } from '../scene/framePlan.ts';

/**
 * The numbers are pasted into the fragment shader as its MIP, MINIP and VR constants, so whatever
 * sets uMode has to take them from here. The shader tests for VR first and then for MIP, and
 * treats whatever is left as MinIP. A fourth mode would therefore be drawn as MinIP, without an
 * error, until main and projection get a branch for it.
 */
export const MODE_NUMBERS = { mip: 0, minip: 1, vr: 2 } as const;

/**
 * The corner positions go through unchanged, both as clip coordinates and as vUv. So vUv runs from
 * -1 to 1 across the picture, with 0 in the middle, and not from 0 to 1 as texture coordinates do.
 * The fragment shader relies on that: it multiplies vUv by uHalf, so at vUv.x = 1 the ray starts
 * uHalf.x along uRight from uEye. The triangles that are drawn must cover the whole square from -1
 * to 1, or pixels stay without a ray. With w at 1 nothing is divided by depth.
 */
export const VERTEX_SHADER = `#version 300 es
layout(location = 0) in vec2 aPos;
out vec2 vUv;

void main() {
  vUv = aPos;
  gl_Position = vec4(aPos, 0.0, 1.0);
}`;

/**
 * clippedRay cuts the ray to the unit cube of the texture and samples the middle of each step.
 * With uStep 0.5, entry 10 and depth 100.2 it takes int(200.9) = 200 samples, the first at 10.25.
 * Layers add up front to back, the colour in sum already multiplied by its alpha, which lets the
 * loop stop once the sum is nearly opaque. Tissue opacity holds for one millimetre: 0.5 becomes 1
 * - 0.5^0.5 = 0.29 a step, and two steps give 0.5 again. uFaintest must not exceed the lowest
 * density that shows, or skipEmpty jumps over visible tissue.
 */
export const FRAGMENT_SHADER = `#version 300 es
precision highp float;
precision highp sampler3D;

const int MIP = ${MODE_NUMBERS.mip}, MINIP = ${MODE_NUMBERS.minip}, VR = ${MODE_NUMBERS.vr};
const int RIGHT_LUNG = 1, LEFT_LUNG = 2, BONES_AND_LUNGS = 4;

uniform sampler3D uVol, uLungs, uBody;
uniform sampler2D uTf, uClut;
uniform mat4 uTexFromWorld;
uniform vec3 uEye, uRight, uUp, uFwd, uTexel, uLungTexel;
uniform vec2 uHalf, uWin;
uniform float uStep, uOpacity, uGloss, uFaintest;
uniform int uMode, uColor, uLungSide, uLungSplit, uHasBody;

in vec2 vUv;
out vec4 pixel;

struct Ray { vec3 first; vec3 stride; int samples; };

vec3 pointOf(Ray ray, int i) { return ray.first + ray.stride * float(i); }
vec3 inTexture(vec3 direction) { return mat3(uTexFromWorld) * direction; }
float density(vec3 p) { return textureLod(uVol, p, 0.0).r; }
float windowed(float value) { return clamp((value - uWin.x) / max(uWin.y - uWin.x, 0.0001), 0.0, 1.0); }

float lung(vec3 p) {
  vec2 both = textureLod(uLungs, p, 0.0).rg;
  return uLungSide == RIGHT_LUNG ? both.r : uLungSide == LEFT_LUNG ? both.g : max(both.r, both.g);
}

#define SLOPE(field, p, d) (field(p + d) - field(p - d))
#define GRADIENT(field, p, t) vec3(SLOPE(field, p, vec3(t.x, 0, 0)), SLOPE(field, p, vec3(0, t.y, 0)), SLOPE(field, p, vec3(0, 0, t.z)))

Ray clippedRay() {
  vec3 origin = (uTexFromWorld * vec4(uEye + vUv.x * uHalf.x * uRight + vUv.y * uHalf.y * uUp, 1.0)).xyz;
  vec3 direction = inTexture(uFwd);
  // What a division by zero gives is left to the driver.
  vec3 divisor = mix(direction, vec3(1e-12), lessThan(abs(direction), vec3(1e-12)));
  vec3 a = -origin / divisor, b = (1.0 - origin) / divisor;
  vec3 near = min(a, b), far = max(a, b);
  float entry = max(max(near.x, near.y), max(near.z, 0.0));
  float depth = min(min(far.x, far.y), far.z) - entry;
  int samples = int(clamp(depth / uStep + 0.5, 0.0, ${MOST_RAY_SAMPLES}.0));
  return Ray(origin + direction * (entry + 0.5 * uStep), direction * uStep, samples);
}

float mostOf(Ray ray) {
  float most = 0.0;
  for (int i = 0; i < ray.samples; i++) most = max(most, density(pointOf(ray, i)));
  return most;
}

// The air around the body is darker than any other. Below 0 for a ray that misses the body.
float leastOf(Ray ray) {
  float least = 2.0;
  for (int i = 0; i < ray.samples; i++) {
    vec3 p = pointOf(ray, i);
    if (uHasBody == 0 || textureLod(uBody, p, 0.0).r > 0.5) least = min(least, density(p));
  }
  return least > 1.0 ? -1.0 : least;
}

vec3 projection(Ray ray) {
  float found = uMode == MIP ? mostOf(ray) : leastOf(ray);
  if (found < 0.0) return vec3(0.0);
  float level = windowed(found);
  return uColor == 1 ? textureLod(uClut, vec2(level, 0.5), 0.0).rgb : vec3(level);
}

vec3 shaded(vec3 colour, vec3 p, vec3 toEye, vec3 lamp) {
  vec3 gradient = GRADIENT(density, p, uTexel);
  float steepness = length(gradient);
  if (steepness <= 0.0001) return colour;
  vec3 normal = gradient / steepness;
  if (dot(normal, toEye) < 0.0) normal = -normal;
  if (uGloss == 0.0) return colour * (0.35 + 0.65 * dot(normal, toEye));
  // Only a clear step in density shines, not noise.
  float edge = smoothstep(0.004, 0.04, steepness);
  float highlight = uGloss * edge * pow(max(dot(normal, normalize(lamp + toEye)), 0.0), 36.0);
  return colour * (0.3 + 0.75 * max(dot(normal, lamp), 0.0)) + highlight;
}

vec4 lungSurface(vec3 p, vec3 stride, bool entering, vec3 lamp) {
  vec3 gradient = GRADIENT(lung, p, uLungTexel);
  float shade = 0.57 + 0.43 * abs(dot(gradient / max(length(gradient), 0.001), lamp));
  float opacity = entering ? 0.68 : 0.18;
  if (uLungSide != BONES_AND_LUNGS) return vec4(vec3(0.98, 0.92, 0.85) * shade, opacity);
  vec2 both = textureLod(uLungs, p + stride * (entering ? 0.3 : -0.3), 0.0).rg;
  vec3 tint = uLungSplit == 0 || both.r >= both.g ? vec3(0.58, 0.83, 0.79) : vec3(0.83, 0.70, 0.86);
  return vec4(tint * shade, opacity * 0.46);
}

vec4 behind(vec4 sum, vec4 layer) { return sum + (1.0 - sum.a) * layer.a * vec4(layer.rgb, 1.0); }

// Most of a ray is empty. A small loop of its own runs through that several times faster without a graphics card.
int skipEmpty(Ray ray, int i, bool inLung) {
  if (uLungSide == 0) {
    while (i < ray.samples && density(pointOf(ray, i)) < uFaintest) i++;
    return i;
  }
  for (; i < ray.samples; i++) {
    vec3 p = pointOf(ray, i);
    if ((lung(p) >= 0.5) != inLung || (uLungSide == BONES_AND_LUNGS && density(p) >= uFaintest)) break;
  }
  return i;
}

vec3 volumeRendering(Ray ray) {
  vec3 toEye = -normalize(ray.stride);
  // Above and to the left of the eye.
  vec3 lamp = normalize(inTexture(-uFwd + 0.5 * uUp - 0.35 * uRight));
  vec4 sum = vec4(0.0);
  bool inLung = false;
  for (int i = 0; i < ray.samples; i++) {
    i = skipEmpty(ray, i, inLung);
    if (i == ray.samples) break;
    vec3 p = pointOf(ray, i);
    if (uLungSide != 0) {
      if ((lung(p) >= 0.5) != inLung) {
        inLung = !inLung;
        sum = behind(sum, lungSurface(p, ray.stride, inLung, lamp));
        if (sum.a > 0.92) break;
      }
      if (uLungSide != BONES_AND_LUNGS) continue;
    }
    vec4 tissue = textureLod(uTf, vec2(windowed(density(p)), 0.5), 0.0);
    if (tissue.a < 0.002) continue;
    float opacity = 1.0 - pow(1.0 - min(1.0, tissue.a * uOpacity), uStep);
    sum = behind(sum, vec4(shaded(tissue.rgb, p, toEye, lamp), opacity));
    if (sum.a > 0.97) break;
  }
  return sum.rgb;
}

void main() {
  Ray ray = clippedRay();
  vec3 colour = vec3(0.0);
  if (ray.samples > 0) {
    if (uMode == VR) colour = volumeRendering(ray);
    else colour = projection(ray);
  }
  pixel = vec4(colour, 1.0);
}`;
