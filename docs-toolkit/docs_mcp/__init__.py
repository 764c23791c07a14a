"""Reads office documents, and shows what they look like. Nothing here changes a document."""
