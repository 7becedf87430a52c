"""blend_with_cairo.py BELOW ABOVE OURS OPERATOR: prints by how many levels our picture differs from Cairo's."""
import sys

import cairo

below, above, ours = (cairo.ImageSurface.create_from_png(path) for path in sys.argv[1:4])
context = cairo.Context(below)
context.set_operator(getattr(cairo, "OPERATOR_" + sys.argv[4]))
context.set_source_surface(above)
context.paint()
below.flush()
print(max(abs(one - other) for one, other in zip(below.get_data(), ours.get_data())))
