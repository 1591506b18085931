"""
Changes the client hints of a session. Like the user agent, they tell sites the browser's name and version.
"""

import json

from pages.scripts import PAGE, run_in_every_document

# Qt 6.8 changes only the full versions of the brands. This script also changes `navigator.userAgentData.brands`,
# and `set_header` the header `Sec-CH-UA`. Newer versions of Qt do both, and then the script changes nothing.
SET_BRANDS = """(brands => {
  const named = globalThis.navigator?.userAgentData?.brands;
  if (!named || brands.every(({ brand }) => named.some(other => other.brand === brand))) return;
  const { prototype } = NavigatorUAData;
  const { toJSON, getHighEntropyValues } = prototype;
  Object.defineProperty(prototype, 'brands', { get: () => brands, enumerable: true, configurable: true });
  prototype.toJSON = function () {
    return { ...toJSON.call(this), brands };
  };
  prototype.getHighEntropyValues = async function (hints) {
    return { ...(await getHighEntropyValues.call(this, hints)), brands };
  };
})(%s)"""


class ClientHints:
    def __init__(self, brands, platform=None, platformVersion=None, architecture=None, bitness=None):
        self.brands = brands
        self.header = ", ".join(f'"{brand["brand"]}";v="{brand["version"]}"' for brand in brands).encode()
        self.platform = platform
        self.platform_version = platformVersion
        self.architecture = architecture
        self.bitness = bitness

    def apply(self, profile):
        """Does nothing before Qt 6.8, which can't change client hints."""
        if not hasattr(profile, "clientHints"):
            return
        hints = profile.clientHints()
        engine_version = hints.fullVersion()
        hints.setFullVersionList(
            {brand["brand"]: full_version(brand["version"], engine_version) for brand in self.brands}
        )
        for set_hint, value in (
            (hints.setPlatform, self.platform),
            (hints.setPlatformVersion, self.platform_version),
            (hints.setArch, self.architecture),
            (hints.setBitness, self.bitness),
        ):
            if value is not None:
                set_hint(value)
        run_in_every_document(profile, SET_BRANDS % json.dumps(self.brands), PAGE, frames=True)

    def set_header(self, request):
        """Names the same brands in the header, if Chromium has added it to the request."""
        if hasattr(request, "httpHeaders") and b"sec-ch-ua" in map(bytes, request.httpHeaders()):
            request.setHttpHeader(b"Sec-CH-UA", self.header)


def full_version(version, engine_version):
    """Returns the engine's full version if it begins with this main version. Otherwise appends zeros."""
    return engine_version if engine_version.startswith(f"{version}.") else f"{version}.0.0.0"
