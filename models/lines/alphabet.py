"""What the line reader can write: class 0 is the blank between letters, class n is LETTERS[n - 1].

Every letter also belongs to a case, a base letter, a shape (hat, horn, breve) and a tone, whose weights the model shares.
"""
import unicodedata

VOWELS = "aăâeêioôơuưy"
TONES = ["", "\u0300", "\u0301", "\u0303", "\u0309", "\u0323"]
MARKED = [unicodedata.normalize("NFC", v + t) for v in VOWELS for t in TONES]
LOWER = "".join(MARKED) + "bcdđfghjklmnpqrstvwxz"
LETTERS = " " + LOWER + LOWER.upper() + "0123456789" + ".,:;!?'\"()[]{}/\\|-–_+=*%&@#$<>~^°•…“”‘’²³§×≤≥€₫½©®"
LETTERS += "Ø¹⁴⁵⁶⁷⁸⁹⁰Ωμ" + "±√∞≠→⊥∩∪πΔαβ≈∈λθ⇒₀₁₂₃₄₅₆₇₈₉" + "⇔∅ωφγ÷‰£¥✓➢▪∠∑Φ"
SIGNS = LETTERS.index("²")  # from here on come signs, raised and lowered figures
INDEX = {letter: n + 1 for n, letter in enumerate(LETTERS)}
ALIKE = str.maketrans("—−‐‑\u00a0⁄´`«»·●µ\u2126\u2206ϵΣ✔➤■", "––-- /''“”••μΩΔ∈∑✓➢▪")


def clean(text):
    """The text as the reader would write it, or None where it has no letter for something."""
    text = " ".join(unicodedata.normalize("NFC", text).translate(ALIKE).split())
    return text if all(c in INDEX for c in text) else None


def traits():
    """For each class its case and base letter, its shape and its tone, as numbers; 0 where it has none."""
    bases, rows = {}, [(0, 0, 0)]
    for letter in LETTERS:
        parts = unicodedata.normalize("NFD", letter)
        tone = [n for n, t in enumerate(TONES) if t and t in parts[1:]]
        shape = [n + 1 for n, s in enumerate("\u0302\u0306\u031b") if s in parts[1:]]
        base = bases.setdefault(parts[0], len(bases) + 1)
        rows.append((base, *(shape or [0]), *(tone or [0])) if parts[0].lower() in VOWELS else (base, 0, 0))
    return rows
