# A host in Python: draws the current page of a drawing into picture.ppm.
#
#   python3 host.py drawing
import os
import sys
from ctypes import CDLL, c_int32, c_void_p, create_string_buffer


class Handle(c_void_p):  # a plain c_void_p comes back as an int, which the next call cuts to 32 bits
    pass


qvx = CDLL("libqvxrdr32.so")
for function in qvx.LoadDrawing, qvx.CreateCompatibleDC, qvx.CreateBitmap, qvx.GetStockObject:
    function.restype = Handle

drawing = qvx.LoadDrawing(os.fsencode(sys.argv[1]))
if not drawing:
    sys.exit(f"{sys.argv[1]} can't be loaded: error {qvx.GetLastError()}")

target = (c_int32 * 4)(0, 0, 800, 600)
dc, bitmap = qvx.CreateCompatibleDC(None), qvx.CreateBitmap(800, 600, 1, 32, None)
qvx.SelectObject(dc, bitmap)
qvx.FillRect(dc, target, qvx.GetStockObject(0))  # WHITE_BRUSH
qvx.DrawPage(drawing, dc, target, None, None, 1, 1 | 8, 0)  # own styles, fitted and centred

pixels = create_string_buffer(800 * 600 * 4)  # blue, green, red and 0
qvx.GetBitmapBits(bitmap, len(pixels), pixels)
colors = bytearray(800 * 600 * 3)
for channel in range(3):
    colors[channel::3] = pixels[2 - channel :: 4]
with open("picture.ppm", "wb") as picture:
    picture.write(b"P6 800 600 255\n" + colors)
