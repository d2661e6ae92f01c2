"""Lists the pairs of words that stand beside each other in the wording of offices.

    python3 -m lines.pairs ../src/wording/word_pairs.txt

A number tells how often, if more than once. The program settles by them what blurred print leaves open.
"""
import collections
import glob
import os
import re
import sys
import unicodedata


OLD, NEW = "óa òa ỏa õa ọa óe òe ỏe õe ọe úy ùy ủy ũy ụy".split(), "oá oà oả oã oạ oé oè oẻ oẽ oẹ uý uỳ uỷ uỹ uỵ".split()


def usual(word):
    """"hoá" and "hóa" are one word, and so are all numbers. "quý" has one spelling."""
    if word.isdecimal():
        return "0"
    return word[:-2] + OLD[NEW.index(word[-2:])] if word[-2:] in NEW and word[-3:-2] != "q" else word


def main():
    pairs = collections.Counter()
    for name in glob.glob(os.path.join(os.path.dirname(__file__), "../wording/*.txt")):
        with open(name, encoding="utf-8") as text:
            for part in re.split(r"[^\w ]+", unicodedata.normalize("NFC", text.read()).lower()):
                words = [usual(word) for word in part.split(" ")]
                pairs.update(a + " " + b for a, b in zip(words, words[1:]) if a.isalpha() and b.isalpha() or "0" in (a, b) and (a + b).strip("0").isalpha())
    with open(sys.argv[1], "w", encoding="utf-8") as out:
        out.writelines(pair + ("\t%d" % n if n > 1 else "") + "\n" for pair, n in sorted(pairs.items()))
    print(len(pairs), "pairs")


if __name__ == "__main__":
    main()
