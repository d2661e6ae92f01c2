"""Typefaces of price lists, leaflets, newspapers and statements of banks, in all weights and with every kind of figures.

They come from npm, not from Debian; the README tells how. Those that are not installed are left out.
"""
import functools
import subprocess

from PIL import ImageFont

FACES = (
    "Montserrat,Montserrat,Quicksand,Quicksand,Oswald,Oswald,Playfair Display,Playfair Display,EB Garamond,EB Garamond,Raleway,"
    "Raleway,Lora,Merriweather,Nunito,Be Vietnam Pro,Barlow,Barlow Condensed,Bebas Neue,Josefin Sans,Comfortaa,Exo 2,Work Sans,"
    "Manrope,Fira Sans,Poppins,IBM Plex Sans,IBM Plex Serif,Source Sans 3,Source Serif 4,Alegreya,Roboto Slab,Saira,Sarabun,"
    "Varela Round,Lexend,Public Sans,Archivo,Archivo Narrow,Plus Jakarta Sans,DM Sans,DM Serif Display,Bodoni Moda,Crimson Pro,"
    "Literata,Libre Baskerville,Libre Franklin,League Spartan,Anton,Cabin,Encode Sans,Epilogue,Fraunces,Kanit,Karla,"
    "Montserrat Alternates,Overpass,Prompt,PT Sans,PT Serif,Rubik,Space Grotesk,Ubuntu,Urbanist,Alegreya Sans,Hanken Grotesk,"
    "Vollkorn,Old Standard TT,Prata,Philosopher,Faustina,Signika,Figtree,Nunito Sans,Red Hat Display,Inria Serif,Arsenal,"
    "Noticia Text,Abril Fatface,Cormorant,Maitree,Josefin Slab,Yanone Kaffeesatz,Teko,Saira Condensed,Fira Sans Condensed,"
    "Rounded Mplus 1c,Asap Condensed,Inter Tight,Sora,Lexend,Lexend,Lexend,Philosopher,Philosopher,Philosopher,Vollkorn,Inria Serif"
).split(",")
UNSEEN_FACES = (
    "Mulish,Outfit,Jost,Dosis,Titillium Web,Bitter,Spectral,Cormorant Garamond,Newsreader,Antonio,Zilla Slab,Asap,Baloo 2,"
    "Andada Pro,Arvo,Rajdhani,Encode Sans Condensed"
).split(",")
LIKE_CAPITALS = ["onum", "c2sc"]  # old figures whose 1 is a small capital I
FIGURES = None, None, ["onum"], ["lnum"], ["tnum"], ["onum", "tnum"]  # with and without heights of their own, of one width


class Figured(ImageFont.FreeTypeFont):
    """A font that shows one kind of its figures."""

    figures = None

    def shown(self, text):
        return text.replace("1", "I") if self.figures is LIKE_CAPITALS else text

    def getmask2(self, text, *rest, **options):
        return super().getmask2(self.shown(text), *rest, **dict(options, features=self.figures))

    def getbbox(self, text, *rest, **options):
        return super().getbbox(self.shown(text), *rest, **dict(options, features=self.figures))

    def getlength(self, text, *rest, **options):
        return super().getlength(self.shown(text), *rest, **dict(options, features=self.figures))


@functools.cache
def shapes(file):
    """A font of the file that tells which letters have a shape of their own in it."""
    font = ImageFont.truetype(file, 24, layout_engine=ImageFont.Layout.BASIC)
    drawn = lambda letter: (font.getmask(letter).size, bytes(font.getmask(letter)))
    nothing = drawn("\uffff")
    return functools.cache(lambda letter: letter.isspace() or drawn(letter) != nothing)


class Faces:
    def __init__(self, families):
        rows = subprocess.check_output(["fc-list", "-f", "%{family}\t%{file}\n"], text=True).splitlines()
        files = {}
        for names, file in sorted(row.split("\t") for row in rows):
            for name in names.split(","):
                files.setdefault(name, []).append(file)
        self.files, self.loaded = [files[family] for family in families if family in files], {}

    def one(self, rng):
        """Those of one typeface that has all Vietnamese letters."""
        other = Faces([])
        while not other.files or not shapes(other.files[0][0])("ỡ"):
            other.files = [rng.choice(self.files)]
        return other

    def pick(self, rng, capital, heading, amount=False):
        """As `Fonts.pick`."""
        files = rng.choice(self.files)
        usual = [file for file in files if ("Bold" if heading else "Regular") in file and "Italic" not in file]
        file = rng.choice(usual if usual and rng.random() < 0.5 else files)
        key = file, round(capital / 0.7), rng.randrange(len(FIGURES) + amount)
        if key not in self.loaded:
            if len(self.loaded) > 1500:
                self.loaded.clear()
            font = Figured(file, key[1])
            height = -font.getbbox("H", anchor="ls")[1]
            font.figures = [*FIGURES, LIKE_CAPITALS][key[2]]
            if font.figures is LIKE_CAPITALS and -font.getbbox("I", anchor="ls")[1] > 0.9 * height:  # the face has none
                font.figures = None
            self.loaded[key] = "", font, height, {}
        return self.loaded[key]
